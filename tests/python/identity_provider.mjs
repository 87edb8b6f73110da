// An identity provider for the test of the sign-in, and the HTTP proxy through which the browser and
// the module reach it: every host name leads here.
//
// Arguments: the folder of oauth2-mock-server, the server's certificate and key, and the scheme in
// which the browser is sent back. Prints the port of the proxy.
import { createServer } from "node:http";
import { connect } from "node:net";
import { pathToFileURL } from "node:url";

const [folder, certificate, key, scheme] = process.argv.slice(2);
const { OAuth2Server } = await import(pathToFileURL(folder + "/dist/index.mjs"));

const path = "/common/oauth2/v2.0/";
const provider = new OAuth2Server(key, certificate, {
  endpoints: { authorize: path + "authorize", token: path + "token" },
});
await provider.issuer.keys.generate("RS256");
provider.service.on("beforeAuthorizeRedirect", (redirect) => {
  redirect.url.protocol = scheme;
});
provider.service.on("beforeResponse", (response, request) => {
  response.body.refresh_token = "token for " + request.body.client_id;
});
await provider.start(0, "127.0.0.1");

const proxy = createServer();
proxy.on("connect", (request, client, head) => {
  const server = connect(provider.address().port, "127.0.0.1", () => {
    client.write("HTTP/1.1 200 Connected\r\n\r\n");
    server.write(head);
    server.pipe(client).pipe(server);
  });
  client.on("error", () => server.destroy());
  server.on("error", () => client.destroy());
});
proxy.listen(0, "127.0.0.1", () => console.log(proxy.address().port));
