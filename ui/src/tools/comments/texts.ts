import { texts } from '../../language/language';

export const text = texts({
  title: ['Comment and draw', 'Komentariši i crtaj'],
  all: ['Comments', 'Komentari'],
  highlight: ['Highlight', 'Isticanje'],
  add: ['Add a note', 'Dodaj belešku'],
  onText: ['Comment on the selected text', 'Komentariši izabrani tekst'],
  signed: [
    'No notes can be added: a signer does not allow it, or the signatures do not hold.',
    'Beleške ne mogu da se dodaju: potpisnik to ne dozvoljava ili potpisi ne važe.',
  ],
  onePage: [
    'A comment stands on one page. Select text on one page only.',
    'Komentar stoji na jednoj strani. Izaberite tekst samo na jednoj strani.',
  ],
  whereTo: [
    'Click where the note should stand. Escape ends the tool.',
    'Kliknite gde beleška treba da stoji. Escape završava rad sa alatom.',
  ],
  hideDone: ['Hide done', 'Sakrij rešene'],
  showDone: ['Show done', 'Prikaži rešene'],
  loading: ['Reading the comments…', 'Komentari se učitavaju…'],
  none: ['This document has no comments.', 'Ovaj dokument nema komentare.'],
  addFirst: [
    'To add the first one, highlight text or place a note.',
    'Za prvi istaknite tekst ili postavite belešku.',
  ],
  allDone: ['All comments are done.', 'Svi komentari su rešeni.'],
  showOnPage: ['Show on its page', 'Prikaži na strani'],
  nameless: ['No name', 'Bez imena'],
  wordless: ['Without words', 'Bez teksta'],
  markOf: (author: string, words: string) => [
    `Comment by ${author}: ${words}`,
    `Komentar, ${author}: ${words}`,
  ],
  drawing: ['Drawing or highlight', 'Crtež ili isticanje'],
  comment: ['Comment on it', 'Komentariši'],
  newNote: ['New note', 'Nova beleška'],
  newOnText: ['New comment on text', 'Novi komentar na tekst'],
  reply: ['Reply', 'Odgovori'],
  done: ['Done', 'Rešeno'],
  stillDone: [
    'Somebody else has marked it as done too, so it stays done.',
    'I neko drugi ga je označio kao rešen, pa tako i ostaje.',
  ],
  more: ['More for this comment', 'Još za ovaj komentar'],
  edit: ['Edit', 'Izmeni'],
  removeThread: [
    'This also deletes the replies that others have written.',
    'Time se brišu i odgovori koje su napisali drugi.',
  ],
  saveKeys: ['Save (Ctrl+Enter)', 'Sačuvaj (Ctrl+Enter)'],
  words: ['Text of the comment', 'Tekst komentara'],
  pageIsGone: ['The page for this note no longer exists.', 'Strana za ovu belešku više ne postoji.'],
  whoAreYou: ['Who is commenting?', 'Ko komentariše?'],
  yourName: ['Your name in comments', 'Vaše ime u komentarima'],
  nameHint: [
    'Everybody who gets the document can read it. It can be changed in the preferences.',
    'Može da ga pročita svako ko dobije dokument. Menja se u podešavanjima.',
  ],
  nameFirst: ['Enter a name first.', 'Prvo unesite ime.'],
  goOn: ['Continue', 'Nastavi'],
});
