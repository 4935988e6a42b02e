import { effect, signal } from '@preact/signals';
import { ofDocument } from './of-document';
import type { OpenDocument } from './open-document';

/** Something that a command tells of the content of a document; asked anew after every change. */
export class ContentReading<Value> {
  /** None until it is known. May be set ahead of an answer that is certain to come. */
  readonly value = signal<Value | undefined>(undefined);
  readonly failure = signal<unknown>(undefined);
  #isUnderWay = false;
  /** Of the content that the value tells of. */
  #version?: number;
  #toldVersion?: number;

  constructor(
    private document: OpenDocument,
    private read: (documentId: string) => Promise<Value>,
  ) {
    effect(() => {
      void document.pages.value;
      void this.#readWhenQuiet();
    });
  }

  /** What a command has told of the content that it left behind, which saves asking for it. */
  tell(value: Value) {
    this.#version = this.#toldVersion = this.document.formerVersion;
    this.value.value = value;
  }

  isOf(version: number) {
    return this.#version === version;
  }

  /** An answer from between two changes would be old when it comes, so it waits for the last one. */
  async #readWhenQuiet() {
    if (this.#isUnderWay) return;
    this.#isUnderWay = true;
    let work: Promise<unknown>;
    do {
      work = this.document.work;
      await work;
      if (work !== this.document.work || this.#toldVersion === this.document.contentVersion) continue;
      try {
        const value = await this.read(this.document.id);
        if (work !== this.document.work) continue;
        this.#version = this.document.contentVersion;
        this.value.value = value;
        this.failure.value = undefined;
      } catch (failure) {
        this.failure.value = failure;
      }
    } while (work !== this.document.work);
    this.#isUnderWay = false;
  }
}

/** One reading for each document, begun when it is first asked for. */
export const contentReading = <Value>(read: (documentId: string) => Promise<Value>) =>
  ofDocument((document) => new ContentReading(document, read));
