/**
 * Puts words into the clipboard that are still to come. To be called at once: the web view lets only a
 * key or click write there, and waits for the words itself.
 */
export async function copyWords(words: Promise<string>) {
  const content = words.then((all) => new Blob([all], { type: 'text/plain' }));
  const isWritten = navigator.clipboard.write([new ClipboardItem({ 'text/plain': content })]);
  await Promise.all([content, isWritten]);
}
