// A server of the ws package of npm. What it does to a connection is in the path of the URL. The
// file given holds the port.
const fs = require('fs');
const path = require('path');
module.paths.push(path.join(path.dirname(process.execPath), '../lib/node_modules'));
const {WebSocketServer} = require('ws');

const actions = {
  echo: (socket) => socket.on('message', (data, isBinary) => socket.send(data, {binary: isBinary})),
  greet: (socket) => socket.send('hello'),
  fragments: (socket) => {
    for (const part of ['one ', 'two ', 'three']) {
      socket.send(part, {fin: part === 'three'});
      socket.ping(part);
    }
    let pongs = 0;
    socket.on('pong', () => ++pongs === 3 && socket.send('all answered'));
  },
  close: (socket, code) => {
    socket.on('close', (answer) => socket.server.farewells.push(`${code}: ${answer}`));
    code === 'none' ? socket.close() : socket.close(Number(code), 'reason');
  },
  // What so many farewells were answered with.
  farewells: function send(socket, count) {
    const {farewells} = socket.server;
    if (farewells.length < Number(count)) return setTimeout(send, 5, socket, count);
    socket.send(farewells.sort().join(', '));
  },
  kill: (socket) => socket.terminate(),
};

const server = new WebSocketServer(
    {host: '127.0.0.1', port: Number(fs.readFileSync(process.argv[2], 'utf8'))});
server.farewells = [];
server.on('connection', (socket, request) => {
  const [, action, argument] = request.url.split('/');
  socket.server = server;
  actions[action](socket, argument);
});
