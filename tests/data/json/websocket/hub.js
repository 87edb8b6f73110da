// The handshake and the messages of a hub as the signalr package of npm writes them:
// `node hub.js >hub.txt`. With a file of records it checks that it reads all of them, and writes
// them alike.
const fs = require('fs');
const path = require('path');
module.paths.push(path.join(path.dirname(process.execPath), '../lib/node_modules'));
const {JsonHubProtocol, NullLogger} = require('@microsoft/signalr');
const {HandshakeProtocol} = require('@microsoft/signalr/dist/cjs/HandshakeProtocol');

const handshake = {protocol: 'json', version: 1};
const text = 'a"\\\n\u0001\u00e9\u{1F600}';
const messages = [
  {type: 1, target: 'Clear', arguments: []},
  {
    type: 1,
    headers: {Trace: text, Other: ''},
    invocationId: '7',
    target: 'Send',
    arguments: [text, 42, -0.5, true, null],
    streamIds: ['1', '2'],
  },
  {type: 4, invocationId: '8', target: 'Count', arguments: [10]},
  {type: 2, invocationId: '8', item: 'first'},
  {type: 3, invocationId: '8'},
  {type: 3, invocationId: '9', error: 'It failed: ' + text},
  {type: 3, invocationId: '10', result: 'done'},
  {type: 3, invocationId: '10', result: null},
  {type: 5, invocationId: '8'},
  {type: 6},
  {type: 7},
  {type: 7, error: 'The server is leaving'},
];

const protocol = new JsonHubProtocol();
const records = [
  new HandshakeProtocol().writeHandshakeRequest(handshake),
  ...messages.map((message) => protocol.writeMessage(message)),
];

function check(file) {
  const input = fs.readFileSync(file, 'utf8');
  const output = protocol.parseMessages(input, NullLogger.instance)
      .map((message) => protocol.writeMessage(message)).join('');
  if (output !== input) throw new Error(`${input} is read as ${output}`);
}

process.argv.length > 2 ? check(process.argv[2]) : process.stdout.write(records.join(''));
