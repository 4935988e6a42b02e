export function fileName(path: string) {
  return path.slice(path.lastIndexOf('/') + 1);
}

export function folderOf(path: string) {
  return path.slice(0, Math.max(path.lastIndexOf('/'), 1));
}

/** The file's name without its ending, for names of files made from it. */
export function baseName(path: string) {
  return fileName(path).replace(/\.[^.]+$/, '');
}
