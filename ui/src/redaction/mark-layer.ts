import { effect } from '@preact/signals';
import type { PageLayer } from '../viewer/layers';
import { elementAt } from '../viewer/places';
import { newElement } from '../widgets/element';
import { marksOf } from './marks';
import './redaction.css';

/** What is to be blacked out, with its content still to be seen. The pictures of pages lack it. */
export const markLayer: PageLayer = {
  kind: 'marks',
  show(view) {
    const { viewer, document, page, element } = view;
    const marks = marksOf(document);
    const ground = newElement('div');
    element.append(ground);
    const stopMarks = effect(() => {
      const here = marks.all.value?.filter((mark) => mark.page.id === page.value.id) ?? [];
      const hadFocus = ground.contains(window.document.activeElement);
      const frames = here.map(({ key, rect }) => {
        const frame = elementAt(rect, 'redaction-mark');
        marks.selection.attach(viewer, frame, key);
        return frame;
      });
      const isOldPicture = view.drawn.value !== page.value.look;
      const blackened = marks.blackened.value
        .filter((place) => isOldPicture && place.page.look === page.value.look)
        .map(({ rect }) => elementAt(rect, 'redaction-cover'));
      const outcome = marks.outcome.value;
      const obstacles = outcome?.kind === 'refused' ? outcome.obstacles : [];
      const inTheWay = obstacles
        .filter((obstacle) => obstacle.page.id === page.value.id)
        .map(({ rect }) => elementAt(rect, 'redaction-obstacle'));
      ground.replaceChildren(...frames, ...blackened, ...inTheWay);
      if (hadFocus) viewer.focus();
    });
    return [stopMarks, marks.selection.showFrames(view)];
  },
};
