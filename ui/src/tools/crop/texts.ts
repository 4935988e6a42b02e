import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts({
  title: ['Crop', 'Opseci'],
  explanation: [
    'Drag the frame, or its edges, over the part of the page that should stay visible.',
    'Prevucite okvir ili njegove ivice preko dela strane koji treba da ostane vidljiv.',
  ],
  margins: ['Cut off, in millimetres', 'Odseci, u milimetrima'],
  top: ['Top', 'Gore'],
  bottom: ['Bottom', 'Dole'],
  applyTo: ['Apply to', 'Primeni na'],
  selected: (count: number) => [
    `${englishCount(count, 'selected page')}`,
    serbianCount(count, 'izabrana strana', 'izabrane strane', 'izabranih strana'),
  ],
  showAll: ['Show the whole page again', 'Ponovo prikaži celu stranu'],
  stays: [
    'What is cropped is hidden, not removed from the file.',
    'Opsečeni deo je skriven, ali ostaje u datoteci.',
  ],
  frame: ['Part that stays visible', 'Deo koji ostaje vidljiv'],
});
