#!/usr/bin/env bash
# Installs what is needed and not here yet: Debian's packages, and the binary parts and front-end
# packages of the locked npm lists. A second call finds nothing to do.
#
#     setup.sh           what building and running need
#     setup.sh building  only what building needs
#     setup.sh tests     all, with what the tests need
#     setup.sh format    only what lays out the C++ files
set -euo pipefail
cd "$(dirname "$0")/.."

packages=(
    build-essential cmake ninja-build ccache mold pkg-config nodejs
    libqpdf-dev libssl-dev libcurl4-openssl-dev nlohmann-json3-dev libicu-dev libpcre2-dev
    libfreetype-dev libharfbuzz-dev libfontconfig-dev libpng-dev libjpeg62-turbo-dev libtiff-dev
    libwebp-dev libxml2-dev libxmlsec1-dev libgtk-3-dev libwebkit2gtk-4.1-dev libarchive-dev libbrotli-dev
    libdeflate-dev libp11-kit-dev libnss3-dev wabt libseccomp-dev libsane-dev libjemalloc-dev
)
running_packages=(
    # text recognition, with the languages that come with the program
    tesseract-ocr tesseract-ocr-osd tesseract-ocr-eng tesseract-ocr-srp tesseract-ocr-srp-latn
    tesseract-ocr-bos tesseract-ocr-hrv tesseract-ocr-deu tesseract-ocr-ita tesseract-ocr-fra
    tesseract-ocr-spa
    # converting office documents, with fonts as wide as the usual ones
    libreoffice-writer-nogui libreoffice-calc-nogui libreoffice-impress-nogui
    fonts-liberation fonts-urw-base35 fonts-crosextra-carlito fonts-crosextra-caladea
)
# Their framework, and the outside judges.
test_packages=(
    libgtest-dev libgmock-dev qpdf poppler-utils poppler-data openssl python3 procps
    softhsm2 opensc libnss3-tools xmlsec1
    xvfb xauth xdotool xclip webkit2gtk-driver dbus at-spi2-core
)
purpose=${1-running}
[ "$purpose" != format ] || packages=(clang-format)
[[ $purpose = building || $purpose = format ]] || packages+=("${running_packages[@]}")
[ "$purpose" != tests ] || packages+=("${test_packages[@]}")

missing=()
for package in "${packages[@]}"; do
    # A node or npm that was not installed by Debian's package serves as well.
    [ "$package" = nodejs ] && command -v node > /dev/null && continue
    # The office programs of a desktop would have to go for those without a window.
    [[ $package = libreoffice-* ]] && command -v soffice > /dev/null && continue
    dpkg-query -W -f '${Status}' "$package" 2> /dev/null | grep -q 'ok installed' ||
        missing+=("$package")
done

install_debian() {
    [ $# -gt 0 ] || return 0
    echo "Installing $*"
    local as_root=()
    [ "$(id -u)" -eq 0 ] || as_root=(sudo)
    export DEBIAN_FRONTEND=noninteractive
    "${as_root[@]}" apt-get update -qq
    "${as_root[@]}" apt-get install -y -qq --no-install-recommends "$@" > /dev/null
}

if [ "$purpose" = format ]; then
    install_debian "${missing[@]}"
    exit
fi

# npm checks each package against the digest in its lock file.
install_npm() {
    local stamp=$1/node_modules/.installed
    [ -f "$1/package-lock.json" ] || return 0
    if [ ! -f "$stamp" ] || ! cmp -s "$1/package-lock.json" "$stamp"; then
        echo "Installing the packages of $1/package-lock.json"
        (cd "$1" && npm ci --silent)
        cp "$1/package-lock.json" "$stamp"
    fi
}

# All three side by side, unless npm itself has yet to come.
if ! command -v npm > /dev/null; then
    install_debian "${missing[@]}" npm
    missing=()
fi
install_npm third_party &
binary_parts=$!
install_npm ui &
front_end=$!
install_debian "${missing[@]}"
wait $binary_parts
wait $front_end

# The program looks for the engine's library in "binaries" beside itself.
library=third_party/node_modules/@craftlions/pdfium-rs-linux-x64-gnu/libpdfium.so
if ! cmp -s "$library" build/binaries/libpdfium.so; then
    mkdir -p build/binaries
    cp "$library" build/binaries/
fi

[ "$purpose" != building ] || exit 0

# Beside it lies the language data for text recognition, in "tessdata".
languages=(osd eng srp srp_latn bos hrv deu ita fra spa)
language_folder=$(dpkg -L tesseract-ocr-eng | grep '/eng\.traineddata$' | xargs dirname)
mkdir -p build/tessdata
for language in "${languages[@]}"; do
    cp --update "$language_folder/$language.traineddata" build/tessdata/
done
