import { confirm } from '../../widgets/confirm';
import { newElement } from '../../widgets/element';
import { notifyFailure } from '../../widgets/notices';
import { text } from './texts';
import './links.css';

window.orvan.listen<string>('address-not-opened', (address) =>
  notifyFailure(new Error(text().noProgram(address)), openLink),
);

/** Shows the whole address and opens it only if the user wants that. */
export async function openLink(address: string) {
  const details = <p class="link-address">{address}</p>;
  if (await confirm(text().question, text().open, details)) follow(address);
}

/** The window takes no navigation: it hands addresses to the system, if a click has led to them. */
function follow(address: string) {
  newElement('a', { href: address }).click();
}
