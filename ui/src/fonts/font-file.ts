type Range = readonly [first: number, last: number];

/** The characters that a TrueType file has letters for: from the table that covers all of Unicode. */
export function charactersIn(bytes: ArrayBuffer): Range[] {
  const file = new DataView(bytes);
  const tables = Array.from({ length: file.getUint16(4) }, (_, index) => 12 + 16 * index);
  const isMap = (at: number) => String.fromCharCode(...new Uint8Array(bytes, at, 4)) === 'cmap';
  const map = file.getUint32(tables.find(isMap)! + 8);
  const all = 12;
  const parts = Array.from({ length: file.getUint16(map + 2) }, (_, index) => map + 4 + 8 * index);
  const part = parts.map((at) => map + file.getUint32(at + 4)).find((at) => file.getUint16(at) === all)!;
  return Array.from({ length: file.getUint32(part + 12) }, (_, index) => {
    const range = part + 16 + 12 * index;
    return [file.getUint32(range), file.getUint32(range + 4)];
  });
}
