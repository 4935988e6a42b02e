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
