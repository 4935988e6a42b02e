// The web view tells screen readers nothing of messages that come into its page. So the window speaks
// them: whatever is marked as one, as soon as it stands still. What is seen beside a message can be told in
// its `aria-label`.

const messages = '[role=status], [role=alert]';

/** In milliseconds: a count that goes on is not spoken at each step. */
const stillness = 400;

export function speakMessages() {
  const changed = new Set<HTMLElement>();
  const spoken = new WeakMap<HTMLElement, string>();
  let timer = 0;

  const speak = () => {
    for (const message of changed) {
      const words = message.ariaLabel ?? message.innerText.trim();
      if (message.isConnected && words && words !== spoken.get(message)) void window.orvan.shell.say(words);
      spoken.set(message, words);
    }
    changed.clear();
  };

  new MutationObserver((changes) => {
    const found = changes.flatMap(messagesIn);
    if (found.length === 0) return;
    found.forEach((message) => changed.add(message));
    clearTimeout(timer);
    timer = window.setTimeout(speak, stillness);
  }).observe(document.body, { subtree: true, childList: true, characterData: true });
}

function messagesIn({ target, addedNodes }: MutationRecord): HTMLElement[] {
  const place = target instanceof Element ? target : target.parentElement;
  const around = place?.closest<HTMLElement>(messages);
  if (around) return [around];
  const added = [...addedNodes].filter((node) => node instanceof HTMLElement);
  return added.flatMap((node) =>
    node.matches(messages) ? [node] : [...node.querySelectorAll<HTMLElement>(messages)],
  );
}
