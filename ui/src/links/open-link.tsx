import { confirm } from '../widgets/confirm';
import { text } from './texts';
import './links.css';

/** Shows the whole address and opens it only if the user wants that. */
export async function openLink(address: string) {
  const details = <p class="link-address">{address}</p>;
  if (await confirm(text().question, text().open, details)) follow(address);
}

/** The window takes no navigation: it hands addresses to the system, if a click has led to them. */
function follow(address: string) {
  const anchor = document.createElement('a');
  anchor.href = address;
  anchor.click();
}
