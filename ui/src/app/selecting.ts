// Screen readers find words only where text can be selected, so it can be everywhere. Pointer and keys
// still select only what says so itself: for them, the rest of the window is out of reach.

export function limitSelecting() {
  const { classList } = document.body;
  addEventListener('selectstart', (event) => {
    classList.add('selecting');
    const from = event.target as Node;
    const element = from instanceof Element ? from : from.parentElement!;
    if (getComputedStyle(element).webkitUserSelect !== 'none') return;
    event.preventDefault();
    classList.remove('selecting');
  });
  for (const end of ['mouseup', 'keyup', 'blur']) {
    addEventListener(end, () => classList.remove('selecting'), true);
  }
}
