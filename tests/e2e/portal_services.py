"""What a signature for a portal needs of others: a card with a qualified certificate, its issuer, a
time-stamp server and the national trusted list that names both, all on this machine."""

import hashlib
import subprocess
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from threading import Lock, Thread

CLAIMS = Path(__file__).parent.parent / "fixtures/qualified_claims.cnf"
MODULE = "/usr/lib/softhsm/libsofthsm2.so"

CONFIGURATION = """
[signer]
basicConstraints=CA:FALSE
keyUsage=critical,digitalSignature,nonRepudiation
authorityInfoAccess=OCSP;URI:{url}/ocsp
certificatePolicies=0.4.0.194112.1.2
1.3.6.1.5.5.7.1.3=ASN1:SEQUENCE:claims
[stamps]
keyUsage=critical,digitalSignature
extendedKeyUsage=critical,timeStamping
authorityInfoAccess=OCSP;URI:{url}/ocsp
[tsa]
default_tsa=stamping
[stamping]
serial=serial
default_policy=1.2.3.4
digests=sha256
signer_digest=sha256
ess_cert_id_alg=sha256
"""

MAKE_KEYS = """set -e
openssl req -x509 -newkey rsa:2048 -nodes -keyout ca.key -out ca.pem -days 3650 \
    -subj '/C=RS/CN=Authority' -addext keyUsage=critical,keyCertSign,cRLSign
issue() {
    openssl req -newkey rsa:2048 -nodes -keyout $1.key -subj "/CN=$2" -out $1.csr
    openssl x509 -req -in $1.csr -CA ca.pem -CAkey ca.key -set_serial $3 -days 365 \
        -extfile openssl.cnf -extensions $1 -out $1.pem
}
issue signer Ana 4096
issue stamps 'Time-stamps' 4097
printf 'V\\t350101000000Z\\t\\t1000\\tunknown\\t/CN=Ana\\n' > index.txt
printf 'V\\t350101000000Z\\t\\t1001\\tunknown\\t/CN=Time-stamps\\n' >> index.txt
echo 01 > serial
mkdir tokens
echo "directories.tokendir = $PWD/tokens" > softhsm.conf
softhsm2-util --init-token --free --label Card --pin 1234 --so-pin 5678
softhsm2-util --import signer.key --token Card --pin 1234 --id 01 --label Ana
openssl x509 -in signer.pem -outform DER -out signer.der
pkcs11-tool --module $MODULE --login --pin 1234 --id 01 --write-object signer.der --type cert
"""

ETSI = "http://uri.etsi.org/TrstSvc"
SERVICE = """<TSPService><ServiceInformation>
<ServiceTypeIdentifier>{etsi}/Svctype/{kind}</ServiceTypeIdentifier>
<ServiceName><Name>{name}</Name></ServiceName><ServiceDigitalIdentity><DigitalId>
<X509Certificate>{certificate}</X509Certificate></DigitalId></ServiceDigitalIdentity>
<ServiceStatus>{etsi}/TrustedList/Svcstatus/granted</ServiceStatus>
<StatusStartingTime>2020-01-01T00:00:00Z</StatusStartingTime></ServiceInformation></TSPService>"""
LIST = """<TrustServiceStatusList xmlns="http://uri.etsi.org/02231/v2#"><SchemeInformation>
<TSLSequenceNumber>17</TSLSequenceNumber><ListIssueDateTime>2026-01-01T00:00:00Z</ListIssueDateTime>
<NextUpdate><dateTime>9999-01-01T00:00:00Z</dateTime></NextUpdate></SchemeInformation>
<TrustServiceProviderList><TrustServiceProvider><TSPServices>{services}</TSPServices>
</TrustServiceProvider></TrustServiceProviderList>
<Signature xmlns="http://www.w3.org/2000/09/xmldsig#"><SignedInfo>
<CanonicalizationMethod Algorithm="http://www.w3.org/2001/10/xml-exc-c14n#"/>
<SignatureMethod Algorithm="http://www.w3.org/2001/04/xmldsig-more#rsa-sha256"/>
<Reference URI=""><Transforms>
<Transform Algorithm="http://www.w3.org/2000/09/xmldsig#enveloped-signature"/>
<Transform Algorithm="http://www.w3.org/2001/10/xml-exc-c14n#"/></Transforms>
<DigestMethod Algorithm="http://www.w3.org/2001/04/xmlenc#sha256"/><DigestValue/></Reference>
</SignedInfo><SignatureValue/></Signature></TrustServiceStatusList>"""


class PortalServices:
    def __init__(self, desktop):
        """The program finds them by the desktop's environment."""
        self.folder = desktop.folder / "portal"
        self.folder.mkdir()
        self._lock = Lock()
        self._start_server()
        (self.folder / "openssl.cnf").write_text(
            CONFIGURATION.format(url=self.url) + CLAIMS.read_text())
        desktop.environment.update(
            SOFTHSM2_CONF=str(self.folder / "softhsm.conf"), ORVANPDF_EID_PKCS11_MODULE=MODULE,
            ORVANPDF_TRUST_LIST_URL=f"{self.url}/list.xml",
            ORVANPDF_TRUST_LIST_SIGNER=str(self.folder / "ca.pem"))
        subprocess.run(MAKE_KEYS, shell=True, cwd=self.folder, check=True, capture_output=True,
                       env={**desktop.environment, "MODULE": MODULE})
        self._write_list()

    def close(self):
        self._server.shutdown()
        self._server.server_close()

    def _write_list(self):
        pem = (self.folder / "ca.pem").read_text()
        certificate = "".join(pem.splitlines()[1:-1])
        services = "".join(
            SERVICE.format(etsi=ETSI, kind=kind, name=name, certificate=certificate)
            for kind, name in [("CA/QC", "Certificates"), ("TSA/QTST", "Time-stamps")])
        (self.folder / "unsigned.xml").write_text(LIST.format(services=services))
        self._run("xmlsec1 --sign --privkey-pem ca.key --output list.xml unsigned.xml")
        digest = hashlib.sha256((self.folder / "list.xml").read_bytes()).hexdigest()
        (self.folder / "list.sha2").write_text(digest)

    def _run(self, command):
        subprocess.run(command, shell=True, cwd=self.folder, check=True, capture_output=True)

    def _answer(self, path, request):
        with self._lock:
            (self.folder / "request").write_bytes(request)
            if path == "/ocsp":
                self._run("openssl ocsp -index index.txt -CA ca.pem -rsigner ca.pem -rkey ca.key "
                          "-ndays 7 -reqin request -respout answer")
            elif path == "/tsa":
                self._run("openssl ts -reply -config openssl.cnf -queryfile request "
                          "-signer stamps.pem -inkey stamps.key -out answer")
            else:
                return (self.folder / path[1:]).read_bytes()
            return (self.folder / "answer").read_bytes()

    def _start_server(self):
        services = self

        class Handler(BaseHTTPRequestHandler):
            def do_GET(self):
                request = self.rfile.read(int(self.headers.get("Content-Length", 0)))
                answer = services._answer(self.path, request)
                self.send_response(200)
                self.send_header("Content-Length", str(len(answer)))
                self.end_headers()
                self.wfile.write(answer)
            do_POST = do_GET

            def log_message(self, *_):
                pass

        self._server = ThreadingHTTPServer(("127.0.0.1", 0), Handler)
        self.url = f"http://127.0.0.1:{self._server.server_port}"
        Thread(target=self._server.serve_forever, daemon=True).start()
