import type { DocumentMemory } from '../documents/open-document';
import type { Drawing, Picture } from '../drawings/drawings';

type KeptPicture = Omit<Picture, 'base64'> & { bytes: KeptBytes | string };

/** The memory of a document, in which drawings name their pictures by number. */
export interface MemoryRecord {
  memory: DocumentMemory;
  pictures: KeptPicture[];
}

/** Those that the window has: the session is kept often, and would take them along every time. */
const known = new WeakMap<Picture, KeptBytes>();

function kept(picture: Picture): KeptPicture {
  const { base64, ...size } = picture;
  const bytes = known.get(picture);
  if (!bytes) void window.orvan.keepBytes(base64).then((came) => known.set(picture, came));
  return { ...size, bytes: bytes ?? base64 };
}

async function taken({ bytes, ...size }: KeptPicture): Promise<Picture> {
  if (typeof bytes === 'string') return { ...size, base64: bytes };
  const picture = { ...size, base64: await window.orvan.readBytes(bytes) };
  known.set(picture, bytes);
  return picture;
}

function mapDrawings(memory: DocumentMemory, map: (drawing: Drawing) => Drawing): DocumentMemory {
  const mapSteps = (steps: DocumentMemory['past']) =>
    steps.map((step) => ({
      ...step,
      drawings: step.drawings?.map(({ id, drawing }) => ({ id, drawing: drawing && map(drawing) })),
    }));
  const { drawings, past, future } = memory;
  return { ...memory, drawings: drawings.map(map), past: mapSteps(past), future: mapSteps(future) };
}

export function recordMemory(memory: DocumentMemory): MemoryRecord {
  const pictures: Picture[] = [];
  const named = mapDrawings(memory, (drawing) => {
    const { picture } = drawing;
    if (!picture) return drawing;
    if (!pictures.includes(picture)) pictures.push(picture);
    return { ...drawing, picture: pictures.indexOf(picture) as unknown as Picture };
  });
  return { memory: named, pictures: pictures.map(kept) };
}

export async function readMemory(record: MemoryRecord): Promise<DocumentMemory> {
  const pictures = await Promise.all(record.pictures.map(taken));
  return mapDrawings(record.memory, (drawing) =>
    drawing.picture === undefined
      ? drawing
      : { ...drawing, picture: pictures[drawing.picture as unknown as number] },
  );
}
