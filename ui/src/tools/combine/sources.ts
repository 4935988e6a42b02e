import { type BookmarkNode, listBookmarks } from '../../bridge/bookmarks';
import { addCombineSource, combineDocuments, listCombinableFiles } from '../../bridge/combine';
import { type Loss, closePdf } from '../../bridge/documents';
import { baseName, fileName, folderOf } from '../../documents/file-names';
import type { OpenDocument } from '../../documents/open-document';
import { pagesIn, parsePageRanges } from '../../pages/page-ranges';
import { asInTab, whyNotTaken } from '../../pages/taken-pages';
import { text } from './texts';

/** A file in the list, or the open document. */
export interface Source {
  id: string;
  name: string;
  /** None for a document that was never saved. */
  folder?: string;
  pageCount: number;
  sizeBytes?: number;
  firstPage: { width: number; height: number };
  /** Of the open document the window knows them itself. */
  losses?: Loss[];
  /** As typed; empty for all pages. */
  pages: string;
  /** Belongs to a tab and stays open. */
  isOpenDocument: boolean;
}

export function sourceOfDocument(document: OpenDocument): Source {
  const pages = document.pages.value;
  return {
    id: document.id,
    name: document.name,
    folder: document.beside('').slice(0, -1) || undefined,
    pageCount: pages.length,
    firstPage: pages[0]!,
    pages: '',
    isOpenDocument: true,
  };
}

/**
 * Adds the file to the engine's sources, as its tab shows it if it has one. Throws a text that names it
 * when that fails.
 */
export async function addSource(path: string): Promise<Source> {
  try {
    const { sourceId, pageCount, sizeBytes, pageSizes, losses } = await asInTab(path, (kept) =>
      addCombineSource({ path: kept }),
    );
    const firstPage = pageSizes[0] ?? { width: 1, height: 1 };
    return {
      id: sourceId,
      name: fileName(path),
      folder: folderOf(path),
      pageCount,
      sizeBytes,
      firstPage,
      losses,
      pages: '',
      isOpenDocument: false,
    };
  } catch (failure) {
    throw text().notAdded(fileName(path), whyNotTaken(failure));
  }
}

export async function filesInFolder(folder: string) {
  const files = await listCombinableFiles({ path: folder });
  if (files.length === 0) throw text().nothingInFolder;
  return files.map((file) => file.path);
}

export function releaseSources(sources: readonly Source[]) {
  for (const { id, isOpenDocument } of sources) if (!isOpenDocument) void closePdf(id);
}

/** Page indexes in the order typed; none if that makes no sense. */
export function chosenPages({ pages, pageCount }: Source): number[] | undefined {
  const ranges = parsePageRanges(pages.trim() || `1-${pageCount}`, pageCount);
  return ranges && pagesIn(ranges);
}

/** Those that lead to pages of the new document; headings of such lead to the first of them. */
export function bookmarksAmong(
  nodes: readonly BookmarkNode[],
  places: ReadonlyMap<number, number>,
): BookmarkNode[] {
  return nodes.flatMap(({ title, page: formerPage, children: all }) => {
    const children = bookmarksAmong(all, places);
    const page = places.get(formerPage) ?? children[0]?.page;
    return page === undefined ? [] : [{ title, page, children }];
  });
}

/**
 * `documentId` stands for the open document. Without an `outputPath` it answers the temporary file of
 * a new document. With `bookmarkEachFile` the files' own bookmarks stand below their names.
 */
export async function combine(
  sources: readonly Source[],
  bookmarkEachFile: boolean,
  outputPath: string | null,
  documentId?: string,
) {
  const pages: { sourceId: string; pageIndex: number; rotation: number }[] = [];
  const bookmarks: BookmarkNode[] = [];
  for (const source of sources) {
    const sourceId = (source.isOpenDocument && documentId) || source.id;
    const firstPage = pages.length;
    const places = new Map<number, number>();
    for (const pageIndex of chosenPages(source)!) {
      if (!places.has(pageIndex)) places.set(pageIndex, pages.length);
      pages.push({ sourceId, pageIndex, rotation: 0 });
    }
    const own = bookmarksAmong(await listBookmarks(sourceId), places);
    if (bookmarkEachFile) {
      bookmarks.push({ title: baseName(source.name), page: firstPage, children: own });
    } else {
      bookmarks.push(...own);
    }
  }
  return combineDocuments({ request: { pages, bookmarks, outputPath } });
}
