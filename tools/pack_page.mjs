// Packs the built page into one file for the program: an index, "PACKED SIZE PATH" a line, an
// empty line, and the files as Brotli streams.
//
//     node pack_page.mjs FOLDER PACK

import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';

const [folder, pack] = process.argv.slice(2);

function pathsBelow(path) {
  return readdirSync(join(folder, path), { withFileTypes: true }).flatMap((entry) => {
    const below = `${path}/${entry.name}`;
    return entry.isDirectory() ? pathsBelow(below) : [below];
  });
}

const files = pathsBelow('')
  .sort()
  .map((path) => {
    const bytes = readFileSync(join(folder, path));
    return { path, size: bytes.length, packed: brotliCompressSync(bytes) };
  });
const index = files.map(({ path, size, packed }) => `${packed.length} ${size} ${path}\n`).join('');
writeFileSync(pack, Buffer.concat([Buffer.from(`${index}\n`), ...files.map((file) => file.packed)]));
