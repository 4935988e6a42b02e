import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts(
  {
    title: 'Crop',
    explanation: 'Drag the frame, or its edges, over the part of the page that should stay visible.',
    margins: 'Cut off, in millimetres',
    top: 'Top',
    right: 'Right',
    bottom: 'Bottom',
    left: 'Left',
    applyTo: 'Apply to',
    current: (number: number) => `Page ${number}`,
    selected: (count: number) => `${englishCount(count, 'selected page')}`,
    all: 'All pages',
    crop: 'Crop',
    showAll: 'Show the whole page again',
    stays: 'What is cropped is hidden, not removed from the file.',
    frame: 'Part that stays visible',
  },
  {
    title: 'Opseci',
    explanation: 'Prevucite okvir ili njegove ivice preko dela strane koji treba da ostane vidljiv.',
    margins: 'Odseci, u milimetrima',
    top: 'Gore',
    right: 'Desno',
    bottom: 'Dole',
    left: 'Levo',
    applyTo: 'Primeni na',
    current: (number: number) => `Strana ${number}`,
    selected: (count: number) =>
      serbianCount(count, 'izabrana strana', 'izabrane strane', 'izabranih strana'),
    all: 'Sve strane',
    crop: 'Opseci',
    showAll: 'Ponovo prikaži celu stranu',
    stays: 'Opsečeni deo je skriven, ali ostaje u datoteci.',
    frame: 'Deo koji ostaje vidljiv',
  },
);
