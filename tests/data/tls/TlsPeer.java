// Speaks TLS at both ends, also the versions and cipher suites that other libraries have given up.
//
// Arguments: pairs of files with a certificate and its key. As a server, it sends each line back
// behind the version and the suite. As a client, it does what standard input says:
// "port version suite".

import java.io.BufferedReader;
import java.io.FileInputStream;
import java.io.IOException;
import java.io.InputStreamReader;
import java.net.InetAddress;
import java.nio.file.Files;
import java.nio.file.Path;
import java.security.KeyFactory;
import java.security.KeyStore;
import java.security.PrivateKey;
import java.security.Security;
import java.security.cert.Certificate;
import java.security.cert.CertificateFactory;
import java.security.cert.X509Certificate;
import java.security.spec.PKCS8EncodedKeySpec;
import java.util.Base64;
import javax.net.ssl.KeyManagerFactory;
import javax.net.ssl.SSLContext;
import javax.net.ssl.SSLServerSocket;
import javax.net.ssl.SSLSocket;
import javax.net.ssl.TrustManager;
import javax.net.ssl.X509TrustManager;

public class TlsPeer {
  public static void main(String[] arguments) throws Exception {
    Security.setProperty("jdk.tls.disabledAlgorithms", "");
    Security.setProperty("jdk.tls.legacyAlgorithms", "");
    SSLContext context = makeContext(arguments);
    SSLServerSocket server = (SSLServerSocket) context.getServerSocketFactory()
        .createServerSocket(0, 10, InetAddress.getByName("127.0.0.1"));
    server.setEnabledProtocols(new String[] {"SSLv3", "TLSv1", "TLSv1.1", "TLSv1.2", "TLSv1.3"});
    server.setEnabledCipherSuites(server.getSupportedCipherSuites());
    Thread thread = new Thread(() -> serve(server));
    thread.setDaemon(true);
    thread.start();
    System.out.println("port " + server.getLocalPort() + "\n");

    BufferedReader input = new BufferedReader(new InputStreamReader(System.in));
    for (String line; (line = input.readLine()) != null;) {
      System.out.println(line + ": " + connect(context, line.split(" ")));
    }
  }

  private static SSLContext makeContext(String[] files) throws Exception {
    KeyStore store = KeyStore.getInstance("PKCS12");
    store.load(null, null);
    for (int i = 0; i < files.length; i += 2) {
      Certificate certificate = CertificateFactory.getInstance("X.509")
          .generateCertificate(new FileInputStream(files[i]));
      String pem = Files.readString(Path.of(files[i + 1])).replaceAll("-----.*-----|\\s", "");
      PrivateKey key = KeyFactory.getInstance(certificate.getPublicKey().getAlgorithm())
          .generatePrivate(new PKCS8EncodedKeySpec(Base64.getDecoder().decode(pem)));
      store.setKeyEntry("key" + i, key, new char[0], new Certificate[] {certificate});
    }
    KeyManagerFactory keys = KeyManagerFactory.getInstance("SunX509");
    keys.init(store, new char[0]);
    TrustManager trust = new X509TrustManager() {
      public void checkClientTrusted(X509Certificate[] chain, String type) {}
      public void checkServerTrusted(X509Certificate[] chain, String type) {}
      public X509Certificate[] getAcceptedIssuers() { return new X509Certificate[0]; }
    };
    SSLContext context = SSLContext.getInstance("TLS");
    context.init(keys.getKeyManagers(), new TrustManager[] {trust}, null);
    return context;
  }

  private static String describe(SSLSocket socket) {
    return socket.getSession().getProtocol() + " "
        + socket.getSession().getCipherSuite().replaceFirst("^SSL_", "TLS_");
  }

  private static String readLine(SSLSocket socket) throws IOException {
    return new BufferedReader(new InputStreamReader(socket.getInputStream())).readLine();
  }

  private static void serve(SSLServerSocket server) {
    while (true) {
      try (SSLSocket socket = (SSLSocket) server.accept()) {
        String line = readLine(socket);
        socket.getOutputStream().write((describe(socket) + " " + line + "\n").getBytes());
      } catch (IOException error) {
        System.out.println(error);
      }
    }
  }

  private static String connect(SSLContext context, String[] words) {
    try (SSLSocket socket = (SSLSocket) context.getSocketFactory()
             .createSocket("127.0.0.1", Integer.parseInt(words[0]))) {
      socket.setEnabledProtocols(new String[] {words[1]});
      socket.setEnabledCipherSuites(new String[] {words[2]});
      socket.getOutputStream().write("ping\n".getBytes());
      return readLine(socket) + " " + describe(socket);
    } catch (IOException | IllegalArgumentException error) {
      return error.toString();
    }
  }
}
