const opened = ['http:', 'https:', 'mailto:'];

/**
 * What is shown and opened for a link of a file; none if it is not to be opened at all. Letters
 * that could make it look like another address come out as codes.
 */
export function addressOf(url: string): string | undefined {
  try {
    const { protocol, href } = new URL(url);
    return opened.includes(protocol) ? href : undefined;
  } catch {
    return undefined;
  }
}

/** What people mean who type an address as they would into a browser or a mail program. */
export function completeAddress(typed: string) {
  const address = typed.trim();
  if (/^[^\s@/:]+@[^\s@/:]+$/.test(address)) return `mailto:${address}`;
  return /^[^\s/:]+\.[^\s/:]+(\/|$)/.test(address) ? `https://${address}` : address;
}
