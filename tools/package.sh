#!/usr/bin/env bash
# Makes build/orvanpdf.deb: the program with all that it carries. What it calls or links besides are
# packages of the system, which apt installs with it.
set -euo pipefail
cd "$(dirname "$0")/.."

(cd build/binaries && sha256sum --check --quiet ../../third_party/pdfium.sha256) || {
    echo "This PDFium has not been tried: third_party/README.md tells what to do" >&2
    exit 1
}

identifier=com.quenby.orvanpdf
version=$(sed -n 's/^CMAKE_PROJECT_VERSION:.*=//p' build/CMakeCache.txt)
root=$(mktemp -d)
trap 'rm -rf "$root"' EXIT

# The program finds what it carries beside itself.
home=$root/usr/lib/orvanpdf
mkdir -p "$home" "$root/usr/bin" "$root/DEBIAN"
for program in orvanpdf orvanpdf-scanner screencapture; do
    install -m 755 --strip "build/$program" "$home/"
done
cp -rL build/binaries build/tessdata "$home/"
ln -s ../lib/orvanpdf/orvanpdf "$root/usr/bin/orvanpdf"

entry=$root/usr/share/applications/$identifier.desktop
install -D -m 644 src/app/program.desktop "$entry"
sed -i 's/@program@/orvanpdf/' "$entry"
install -D -m 644 src/app/icon.png "$root/usr/share/icons/hicolor/128x128/apps/$identifier.png"

# Nobody may get the parts without their notices.
mkdir -p "$root/usr/share/doc/orvanpdf"
for notice in LICENSES/*.txt; do
    cat "$notice"
    printf '\n\n'
done > "$root/usr/share/doc/orvanpdf/copyright"

# Which packages the linked libraries are in, dpkg knows; it wants to see a source package.
mkdir "$root/source" "$root/source/debian"
printf 'Source: orvanpdf\n\nPackage: orvanpdf\nArchitecture: any\n' > "$root/source/debian/control"
libraries=$(cd "$root/source" &&
    dpkg-shlibdeps -O --ignore-missing-info "$home"/orvanpdf* "$home/screencapture" \
        "$home"/binaries/*.so 2> /dev/null | sed -n 's/^shlibs:Depends=//p')
rm -r "$root/source"
[ -n "$libraries" ] || { echo "dpkg-shlibdeps does not tell what the program needs" >&2; exit 1; }

# Loaded by name when they are first needed, so that dpkg does not see them.
late_libraries=$(grep -rhoP '^LATE\("\K[^"]+' libs src | sort -u |
    xargs -I{} dpkg -S "/usr/lib/$(dpkg-architecture -qDEB_HOST_MULTIARCH)/{}" | cut -d: -f1 | sort -u |
    paste -sd,)

cat > "$root/DEBIAN/control" <<CONTROL
Package: orvanpdf
Version: $version
Architecture: $(dpkg --print-architecture)
Maintainer: OrvanPDF
Installed-Size: $(du -sk "$root/usr" | cut -f1)
Depends: $libraries, $late_libraries, tesseract-ocr
Recommends: fonts-liberation, fonts-urw-base35, fonts-crosextra-carlito, fonts-crosextra-caladea, libreoffice-writer-nogui | libreoffice-writer, libreoffice-calc-nogui | libreoffice-calc, libreoffice-impress-nogui | libreoffice-impress, cups-client
Suggests: opensc-pkcs11
Section: text
Priority: optional
Description: PDF editor and e-signature program
 Reads, changes, fills in, signs and blacks out PDF documents, recognises the text of scans and
 makes PDFs of pictures, web pages and office documents.
CONTROL

chmod -R u=rwX,go=rX "$root"
dpkg-deb --build --root-owner-group -Zxz "$root" build/orvanpdf.deb > /dev/null
echo "build/orvanpdf.deb, $(du -h build/orvanpdf.deb | cut -f1)"
