import { useLayoutEffect, useRef } from 'preact/hooks';
import { type DocumentInfo, type DocumentProperties, documentProperties } from '../../bridge/documents';
import { folderOf } from '../../documents/file-names';
import type { OpenDocument, Page } from '../../documents/open-document';
import { formatBytes, formatNumber } from '../../language/language';
import { formatPdfDate } from '../../language/pdf-date';
import { whyNotChanged } from '../../signatures/signed';
import { useAnswer } from '../../widgets/answer';
import { DocumentTextField } from '../../widgets/document-field';
import { type Fact, Facts } from '../../widgets/facts';
import { text } from './texts';
import './properties.css';

export function PropertiesPanel({ document }: { document: OpenDocument }) {
  const { id, path, isUnsaved } = document;
  // Saving writes the file anew.
  const given = [path.value, isUnsaved.value];
  const properties = useAnswer(() => documentProperties({ path: path.value, documentId: id }), given);
  if (!properties) return null;
  return (
    <>
      <InfoFields document={document} inFile={infoOf(properties)} />
      <FileFacts document={document} properties={properties} />
    </>
  );
}

function infoOf({ title, author, subject, keywords }: DocumentProperties): DocumentInfo {
  return {
    title: title ?? '',
    author: author ?? '',
    subject: subject ?? '',
    keywords: keywords ?? '',
  };
}

/** `inFile` is what the file holds, as long as nothing was edited here. */
function InfoFields({ document, inFile }: { document: OpenDocument; inFile: DocumentInfo }) {
  const fields = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // Letters typed now are for it; on the page they are the keys of tools.
    const first = fields.current!.querySelector<HTMLInputElement>('input:not([readonly])');
    first?.focus();
    first?.setSelectionRange(first.value.length, first.value.length);
  }, []);
  const info = document.info.value ?? inFile;
  const whyFixed = document.encrypted ? text().protected : whyNotChanged(document);
  const field = (name: keyof DocumentInfo, label: string, testId: string) => (
    <DocumentTextField
      document={document}
      name={`info-${name}`}
      label={label}
      value={info[name]}
      readOnly={whyFixed !== undefined}
      testId={testId}
      onCommit={(text) => document.editInfo({ [name]: text }, inFile)}
    />
  );
  return (
    <div ref={fields} class="info-fields in-column">
      {field('title', text().documentTitle, 'info-title')}
      {field('author', text().author, 'info-author')}
      {field('subject', text().subject, 'info-subject')}
      {field('keywords', text().keywords, 'info-keywords')}
      <p class="quiet">{whyFixed ?? text().appliedWithSave}</p>
    </div>
  );
}

function FileFacts({ document, properties }: { document: OpenDocument; properties: DocumentProperties }) {
  const folder: Fact = [text().folder, folderOf(document.path.value)];
  const facts: Fact[] = [
    [text().file, document.name],
    ...(document.newName.value === undefined ? [folder] : []),
    [text().size, formatBytes(properties.sizeBytes)],
    [text().pages, formatNumber(document.pages.value.length)],
    [text().pageSize, describeSize(document.pages.value[document.currentPage.value])],
    [text().version, properties.version],
    [text().created, formatPdfDate(properties.creationDate)],
    [text().modified, formatPdfDate(properties.modDate)],
    [text().creator, properties.creator],
    [text().producer, properties.producer],
  ];
  return <Facts facts={facts} />;
}

function describeSize(page: Page | undefined) {
  const millimetres = (points: number) => formatNumber((points / 72) * 25.4);
  return page && `${millimetres(page.width)} × ${millimetres(page.height)} mm`;
}
