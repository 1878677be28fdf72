/*
 * Holds the sentences that a user reads when a file is to be changed, as one set per language with
 * the same keys, so that a caller picks a set and fills in names, paths and counts.
 * `editRepliesIn` picks it by the tongue of the chat's messages and falls back on English. The way
 * back runs through `meantIn`, which recognises an answer worded by `meant` and takes the file
 * name out again, whichever of the languages it is in. Its patterns are made from the sets
 * themselves when the module loads, so the two can't drift apart.
 */
import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/** What is said when a file is to be changed, and why it was not. Sentences for other files stand in `replies.ts`. */
export interface EditReplies {
  attach: string
  /**
   * `names` comes as one string, already joined: no set separates or quotes the single names.
   */
  whichOf: (names: string) => string
  /** What a button below that question sends. */
  meant: (name: string) => string
  media: (name: string) => string
  failed: string
  /**
   * `form` is a phrase for a kind of file that has to read on behind "Save it as". `wordFile` and
   * `textFile` below are worded for such a gap, each in the grammar of its own language.
   */
  saveAs: (name: string, form: string) => string
  /**
   * Unlike `saveAs`, this is for a file whose contents could be read, where only writing that kind
   * is out of reach.
   */
  onlyRead: (name: string, form: string) => string
  wordFile: string
  textFile: string
  noText: (name: string) => string
  unreadable: (name: string) => string
  /**
   * `length` goes in as a bare number, while the limit of five million is written out in the
   * sentence of each language. If the limit changes, all seven sets have to be changed by hand.
   */
  tooLong: (name: string, length: number) => string
  /**
   * Every set says here that the original is as it was, so this may be said only where nothing has
   * been written over it.
   */
  notWritten: (name: string) => string
  /**
   * For a file of which some text is known. Where no text came out at all, `noText` fits, since it
   * names a password or mere pictures as possible reasons.
   */
  partlyRead: (name: string) => string
  /**
   * The English wording of this and of `empty` stands a second time in `edit-model.ts`, which
   * gives its errors back in English whatever the user writes. A new wording here does not reach
   * that copy.
   */
  cutOff: string
  empty: string
  unclear: string
  notFound: (name: string) => string
  /** Instead of the last three, for a workbook: another wording would not help. */
  cellsAlone: (name: string) => string
  /** Of a PDF. */
  pages: (name: string, pages: readonly number[], count: number) => string
  /**
   * Ends with a colon in every language, so something has to follow it, such as the fields with
   * their values.
   */
  filled: (name: string) => string
  /**
   * Stands where a value would be, for a field that holds none. The brackets keep it apart from a
   * value that somebody has typed.
   */
  blank: string
  noChoice: (fields: string) => string
  newPdf: (name: string) => string
  /** Where only the words of a PDF are known. */
  plainLines: string
  noPictures: string
  tap: string
  /** Taken back: `request` is what had been asked for. */
  asBefore: (request: string) => string
  /** A file that an answer was made into, as it was wanted. */
  packed: (name: string) => string
  /** What has changed, where it is too much to be shown. */
  lines: (gone: number, all: number, made: number) => string
  /**
   * `first` and `last` are the names of cells as text, and the sentence takes them as the two ends
   * of what has changed. It neither sorts nor checks them.
   */
  cells: (count: number, first: string, last: string) => string
  looks: (cells: readonly string[]) => string
  /** They were to hold another number. */
  formulas: (cells: readonly string[], isMore: boolean) => string
  /** A row or a column that others need can only be emptied. */
  emptied: string
  /**
   * A heading with a colon, not a sentence: what stood in the margin has to follow.
   */
  margin: string
  /** Of a project in an archive. Paths come as Markdown. */
  zip: (name: string, files: string) => string
  /**
   * A bare phrase without a full stop, so it can fill the gap of another sentence, such as `files`
   * in `zip`: "with your change in 12 files". The English wording knows the plural alone and suits
   * two files or more.
   */
  count: (files: number) => string
  /**
   * Closes a list that was cut short. `files` is the number of those left out, not of all: with 25
   * files of which 20 are named, it takes 5.
   */
  more: (files: number) => string
  noTextInside: (name: string) => string
  zipGone: (name: string) => string
  whichFiles: (name: string) => string
  takenOut: (path: string) => string
  isNew: (path: string) => string
  notRead: (path: string) => string
  /**
   * No full stop follows `why` in any language, so `why` has to bring its own and can be a
   * sentence by itself. `notMade` is built in the same way.
   */
  stays: (path: string, why: string) => string
  /**
   * Here the sentence sets the full stop behind `fault`, so `fault` has to come without one, as a
   * fragment that reads on behind a colon.
   */
  wouldBreak: (path: string, fault: string) => string
  notMade: (path: string, why: string) => string
  /**
   * A fragment like `secret` below: it starts in lower case and has no full stop, so that it can
   * follow a colon or a dash. `refusedPath` and `secretIn` say the same as whole sentences, with
   * the path in them.
   */
  refused: (reason: string) => string
  /**
   * Said while the work is still going on, so it promises nothing about the result.
   */
  works: string
  /** Of files that an answer holds, which belong to an archive. */
  unclearPath: (path: string) => string
  onlyPart: (path: string) => string
  refusedPath: (path: string, reason: string) => string
  secretIn: (path: string, kind: string) => string
  /**
   * `keys` is one string, already joined. The sentence reports a loss in a file that was changed
   * all the same, whereas `refusedPath` and `secretIn` speak of files that were not written.
   */
  keysGone: (path: string, keys: string) => string
  /**
   * The stars around the name are Markdown in every set, so this has to be shown where Markdown is
   * drawn. It also says that all other files are as before, which holds only if the rest of the
   * archive was carried over unchanged.
   */
  fixed: (name: string, paths: string) => string
  secret: (kind: string) => string
}

/**
 * The set for every chat whose tongue has none of its own. No key of `EditReplies` is optional and
 * no set borrows from another, so a new key has to be written here and in each set of `replies`
 * before the types agree.
 */
const english: EditReplies = {
  attach: 'Attach the file you want changed, then ask again — I need the file itself to edit it.',
  whichOf: (names) => `Which file do you mean — ${names}? Say the name and I will edit that one.`,
  // Whatever stands around the name is also the pattern by which `meantIn` knows the answer again.
  // With another wording, answers that were sent in the old one are no longer recognised.
  meant: (name) => `I mean "${name}"`,
  media: (name) =>
    `I can’t edit ${name} — it’s a media file, and I can only change text files, PDFs, Office files and files inside a ZIP.`,
  failed: 'I couldn’t edit that file just now — please try again in a moment.',
  // The article belongs to `form`, not to this sentence: with `wordFile` it reads "Save it as a
  // Word file (.docx), attach that". A form without its article would leave a gap in the English.
  saveAs: (name, form) => `I can’t read ${name}. Save it as ${form}, attach that, and I will change it.`,
  onlyRead: (name, form) =>
    `I can read ${name}, but I can’t write that kind. Save it as ${form}, attach that, and I will change it.`,
  wordFile: 'a Word file (.docx)',
  textFile: 'a text file',
  noText: (name) =>
    `I couldn’t read any text in ${name}. It may need a password, or hold nothing but pictures. Please attach a copy with text that can be read.`,
  unreadable: (name) => `I couldn’t read ${name} well enough to edit it — please attach it again.`,
  // The length is not grouped, unlike the limit beside it: 6200000 characters read "(6200000
  // characters — the limit is 5,000,000)".
  tooLong: (name, length) =>
    `${name} is too long to edit in one go (${length} characters — the limit is 5,000,000). Please ask for the change in a smaller file, or split it first.`,
  notWritten: (name) => `I couldn’t write the change into ${name} — the original file is untouched.`,
  partlyRead: (name) =>
    `I could only read part of ${name}, so I won’t edit from a half-read copy — please send a copy I can read fully, or ask for the change on the part I did read.`,
  cutOff:
    'The edited file ran past the reply limit, so I did not send a half-finished file — please ask for the change in a smaller piece, or split the file first.',
  empty: 'The edit came back empty — nothing was written. Please say the change differently and I will try again.',
  unclear:
    'What came back was not the whole file with your change, so I did not send it. Please say the change differently and I will try again.',
  notFound: (name) =>
    `I couldn’t find the place in ${name} that you want changed. Please name some words that stand there, and I will try again.`,
  // It lists what can be done with a workbook as well as what can't, so it has to be kept in step
  // with what the editing of cells really offers, in all languages.
  cellsAlone: (name) =>
    `I couldn’t change ${name} that way. I can change its cells and their colours, and add or take out rows and columns. I can’t draw charts in it, sort it or move its columns. For a chart, ask for a new workbook of its numbers with one.`,
  // The noun follows the number of pages in the list, not `count`, which is the number of the
  // whole: [4] of 9 gives "with page 4 of 9.", and [2, 3] gives "with pages 2, 3 of 9." The list
  // needs at least one page, or nothing would stand between the noun and "of".
  pages: (name, pages, count) =>
    `Here is ${name} with ${pages.length === 1 ? 'page' : 'pages'} ${pages.join(', ')} of ${count}.`,
  filled: (name) => `Here is ${name}, filled in:`,
  blank: '(empty)',
  noChoice: (fields) => `Not filled in, since it has no such choice: ${fields}.`,
  // The warning belongs to the message: the file is made anew from its text, so the old layout is
  // not carried over. `plainLines` and `noPictures` are sentences of their own, to be added where
  // they apply.
  newPdf: (name) =>
    `Here is ${name} with your edit. Regenerated from the edited text — the layout may look different from the original.`,
  plainLines: 'Tables and pages are plain lines now.',
  noPictures: 'Its pictures are not in the new file.',
  packed: (name) => `Here is ${name} — packaged as a file, as you asked.`,
  tap: 'Tap the card to download it.',
  asBefore: (request) => `It is again as it was before “${request}”.`,
  // All three are numbers, so the types don't notice when two change places: the total stands in
  // the middle. `lines(3, 1200, 3)` gives "3 of 1,200 lines have changed.", and `lines(3, 1200,
  // 5)` gives "3 of 1,200 lines gave way to 5 new ones."
  lines(gone, all, made) {
    // Only the text is grouped by thousands, under names of its own; the numbers themselves stay
    // as they are for the comparison below.
    const [old, whole, now] = [gone, all, made].map((count) => count.toLocaleString('en-US'))
    // As many lines made as gone reads as a change in place. With different numbers a single "have
    // changed" would hide that the file has become longer or shorter.
    return gone === made
      ? `${old} of ${whole} lines have changed.`
      : `${old} of ${whole} lines gave way to ${now} new ones.`
  },
  // Grouped as in `lines`: `cells(1200, 'B2', 'C601')` gives "1,200 cells have changed, from B2 to
  // C601." The other sets put the number in without grouping.
  cells: (count, first, last) => `${count.toLocaleString('en-US')} cells have changed, from ${first} to ${last}.`,
  looks: (cells) => `New colours or letters: ${cells.join(', ')}.`,
  // `isMore` says that the caller has named only some of the cells. `formulas(['B5', 'C5'], true)`
  // begins "B5, C5 …: the formula has stayed there"; without it the colon follows the last name
  // directly.
  formulas: (cells, isMore) =>
    `${cells.join(', ')}${isMore ? ' …' : ''}: the formula has stayed there and works out the number. If you want a fixed one instead, ask for that alone.`,
  emptied: 'Formulas elsewhere still read what I took out, so its place stays there, empty.',
  margin: 'In the margin:',
  // `files` can be names or the phrase that `count` gives. The sentence vouches for every other
  // file in the archive, so it suits only an archive that was copied whole apart from these.
  zip: (name, files) =>
    `Here is ${name} with your change in ${files} — the whole ZIP, every other file exactly as it was.`,
  count: (files) => `${files} files`,
  more: (files) => `…and ${files} more files.`,
  noTextInside: (name) => `I couldn’t find a readable text file inside ${name} to edit.`,
  // For an archive whose files are still known as text while its own bytes are no longer at hand:
  // a single file could be read, but no whole archive could be put together again.
  zipGone: (name) =>
    `I can still read the files in ${name}, but the original ZIP itself is gone from this session, so I can’t send the whole ZIP back with your edit. Please attach the ZIP again and I will edit it.`,
  whichFiles: (name) =>
    `I couldn’t find out which files of ${name} have to change for that. Please name one, or some words that stand there.`,
  takenOut: (path) => `${path} is taken out.`,
  isNew: (path) => `${path} is new.`,
  notRead: (path) => `I couldn’t read ${path}, so it stays as it is.`,
  stays: (path, why) => `${path} stays as it is: ${why}`,
  wouldBreak: (path, fault) => `${path} stays as it is, since the change would have broken it: ${fault}.`,
  notMade: (path, why) => `${path} was not written: ${why}`,
  works: 'Changing the file…',
  unclearPath: (path) =>
    `I could not tell which file "${path}" meant, so I left it unchanged — tell me the exact file name.`,
  onlyPart: (path) =>
    `Only a part of "${path}" came back, so I left it unchanged — ask for the change in this file alone.`,
  // `||` lets a reason without any words fall back too, where `??` would leave nothing between the
  // dash and the full stop. The fallback is the same as in `refused` and is written out in both
  // places.
  refusedPath: (path, reason) => `I did not write "${path}" — ${reason || 'the safety gate refused it'}.`,
  // `kind` names the sort of secret and goes into the sentence in front of "value". The value
  // itself has no parameter here, so it can't get into the message this way.
  secretIn: (path, kind) =>
    `I did not write "${path}" — it looked like it carried a ${kind} value, and I do not write secrets into files.`,
  keysGone: (path, keys) => `Editing "${path}" dropped these keys: ${keys}.`,
  fixed: (name, paths) =>
    `📦 **Fixed ZIP ready: ${name}** — updated: ${paths}. Every other file in the zip is exactly as you uploaded it.`,
  refused: (reason) => reason || 'the safety gate refused it',
  secret: (kind) => `it looked like it carried a ${kind} value`,
}

/**
 * The keys are what `latestTongue` gives back for a language. English is missing on purpose of the
 * lookup, which ends there when it finds nothing. `answers` below is built from this table as
 * well, so a language that is added here is at once known to `meantIn` too.
 */
const replies: Readonly<Record<string, EditReplies>> = {
  de: {
    attach: 'Häng die Datei an, die ich ändern soll, und sag es noch einmal. Ich brauche die Datei selbst.',
    whichOf: (names) => `Welche Datei meinst du: ${names}? Sag mir den Namen.`,
    meant: (name) => `Ich meine "${name}"`,
    media: (name) =>
      `${name} kann ich nicht ändern: Es ist eine Mediendatei. Ich ändere Texte, PDFs, Office-Dateien und Dateien in einem ZIP.`,
    failed: 'Diese Datei konnte ich gerade nicht ändern. Versuch es gleich noch einmal.',
    // German needs no article behind "als", so `wordFile` and `textFile` of this set come without
    // one: "Speichere es als Word-Datei (.docx)".
    saveAs: (name, form) =>
      `${name} kann ich nicht lesen. Speichere es als ${form} und häng das an, dann ändere ich es.`,
    onlyRead: (name, form) =>
      `${name} kann ich lesen, aber nicht schreiben. Speichere es als ${form} und häng das an, dann ändere ich es.`,
    wordFile: 'Word-Datei (.docx)',
    textFile: 'Textdatei',
    noText: (name) =>
      `In ${name} konnte ich keinen Text lesen. Vielleicht hat es ein Passwort oder besteht nur aus Bildern. Häng bitte eine Kopie mit lesbarem Text an.`,
    unreadable: (name) => `${name} konnte ich nicht gut genug lesen, um es zu ändern. Häng es bitte noch einmal an.`,
    tooLong: (name, length) =>
      `${name} ist zu lang, um es auf einmal zu ändern (${length} Zeichen, es gehen 5.000.000). Teile die Datei bitte vorher auf.`,
    notWritten: (name) => `Die Änderung ließ sich nicht in ${name} schreiben. Das Original ist unverändert.`,
    partlyRead: (name) =>
      `Ich konnte ${name} nur zum Teil lesen und ändere deshalb nichts. Schick mir bitte eine Kopie, die ich ganz lesen kann.`,
    cutOff:
      'Die geänderte Datei wurde zu lang für eine Antwort, und eine halbe schicke ich dir nicht. Sag mir eine kleinere Änderung, oder teile die Datei vorher auf.',
    empty: 'Es kam nichts zurück, deshalb ist nichts geändert. Sag es bitte anders, dann versuche ich es noch einmal.',
    unclear:
      'Was zurückkam, war nicht die ganze Datei mit deiner Änderung, deshalb schicke ich sie nicht. Sag es bitte anders, dann versuche ich es noch einmal.',
    notFound: (name) =>
      `Ich finde die Stelle in ${name} nicht, die du meinst. Nenne mir ein paar Wörter, die dort stehen.`,
    cellsAlone: (name) =>
      `So konnte ich ${name} nicht ändern. Ich kann Zellen und ihre Farben ändern und Zeilen oder Spalten einfügen oder herausnehmen. Diagramme zeichnen, sortieren und Spalten verschieben kann ich darin nicht. Für ein Diagramm bitte mich um eine neue Excel-Datei mit diesen Zahlen.`,
    // The article is part of the choice, since only the plural has one: [4] gives "mit Seite 4 von
    // 9", and [2, 3] gives "mit den Seiten 2, 3 von 9".
    pages: (name, pages, count) =>
      `Hier ist ${name} mit ${pages.length === 1 ? 'Seite' : 'den Seiten'} ${pages.join(', ')} von ${count}.`,
    filled: (name) => `Hier ist ${name}, ausgefüllt:`,
    blank: '(leer)',
    noChoice: (fields) => `Nicht ausgefüllt, weil es diese Auswahl dort nicht gibt: ${fields}.`,
    newPdf: (name) =>
      `Hier ist ${name} mit deiner Änderung. Es ist aus dem Text neu gemacht und kann anders aussehen als das Original.`,
    plainLines: 'Tabellen und Seiten sind jetzt einfache Zeilen.',
    noPictures: 'Die Bilder sind in der neuen Datei nicht dabei.',
    packed: (name) => `Hier ist ${name} als Datei.`,
    tap: 'Tippe auf die Karte, um es herunterzuladen.',
    asBefore: (request) => `Es ist wieder so wie vor „${request}“.`,
    // The numbers go in ungrouped, so 1200 stays "1200". The order of the words differs from the
    // English, but the parameters don't: `lines(3, 1200, 5)` gives "Statt 3 von 1200 Zeilen stehen
    // dort 5 neue."
    lines: (gone, all, made) =>
      gone === made
        ? `${gone} von ${all} Zeilen sind geändert.`
        : `Statt ${gone} von ${all} Zeilen stehen dort ${made} neue.`,
    cells: (count, first, last) => `${count} Zellen sind geändert, von ${first} bis ${last}.`,
    looks: (cells) => `Neu in Farbe oder Schrift: ${cells.join(', ')}.`,
    formulas: (cells, isMore) =>
      `${cells.join(', ')}${isMore ? ' …' : ''}: Dort ist die Formel geblieben und rechnet die Zahl aus. Wenn du stattdessen eine feste willst, sag mir nur das.`,
    emptied: 'Andere Formeln lesen noch, was ich herausgenommen habe. Deshalb bleibt sein Platz da, aber leer.',
    margin: 'Am Rand:',
    zip: (name, files) =>
      `Hier ist ${name} mit deiner Änderung in ${files}: das ganze ZIP, alle anderen Dateien genau wie vorher.`,
    count: (files) => `${files} Dateien`,
    more: (files) => `…und ${files} weitere Dateien.`,
    noTextInside: (name) => `In ${name} finde ich keine lesbare Textdatei, die ich ändern könnte.`,
    zipGone: (name) =>
      `Die Dateien in ${name} kann ich noch lesen, aber das ZIP selbst ist nicht mehr da. Häng es bitte noch einmal an, dann ändere ich es.`,
    whichFiles: (name) =>
      `Ich weiß nicht, welche Dateien von ${name} dafür zu ändern sind. Nenne mir eine, oder ein paar Wörter, die dort stehen.`,
    takenOut: (path) => `${path} ist entfernt.`,
    isNew: (path) => `${path} ist neu.`,
    notRead: (path) => `${path} konnte ich nicht lesen, es bleibt wie es ist.`,
    stays: (path, why) => `${path} bleibt, wie es ist: ${why}`,
    // `fault` is put in as it comes and is not translated here, so a fault in English stands in
    // English within the German sentence.
    wouldBreak: (path, fault) => `${path} bleibt, wie es ist, denn mit der Änderung ginge es nicht mehr: ${fault}.`,
    notMade: (path, why) => `${path} ist nicht geschrieben: ${why}`,
    works: 'Ich ändere die Datei…',
    unclearPath: (path) => `Ich weiß nicht, welche Datei mit „${path}“ gemeint ist. Nenne mir bitte den genauen Namen.`,
    onlyPart: (path) =>
      `Von „${path}“ kam nur ein Teil zurück, deshalb ist es unverändert. Bitte mich um diese Datei allein.`,
    // Takes the path alone, though a reason is passed too: TypeScript accepts a function with
    // fewer parameters. The reason is left out and a general sentence stands for it, as in the
    // other sets besides English.
    refusedPath: (path) => `„${path}“ ist nicht geschrieben: Die Sicherheitsprüfung lässt es nicht zu.`,
    // Leaves out `kind` and speaks of a password or a key instead, so no foreign word lands in the
    // sentence.
    secretIn: (path) => `„${path}“ ist nicht geschrieben: Darin schien ein Passwort oder ein Schlüssel zu stehen.`,
    keysGone: (path, keys) => `In „${path}“ fehlen jetzt diese Einträge: ${keys}.`,
    fixed: (name, paths) =>
      `📦 **Das geänderte ZIP: ${name}**. Geändert: ${paths}. Alle anderen Dateien sind wie vorher.`,
    // Starts in lower case, where `refusedPath` has a capital: this is a fragment within another
    // sentence, while that one begins a sentence of its own behind the colon.
    refused: () => 'die Sicherheitsprüfung lässt es nicht zu',
    secret: () => 'darin schien ein Passwort oder ein Schlüssel zu stehen',
  },
  es: {
    attach: 'Adjunta el archivo que quieres cambiar y dímelo otra vez. Necesito el archivo mismo.',
    whichOf: (names) => `¿Qué archivo quieres decir: ${names}? Dime el nombre.`,
    // Straight quotation marks, although this set uses « » elsewhere. `meantIn` compares character
    // by character, so the marks here have to be the ones that the answer was sent with.
    meant: (name) => `Quiero decir "${name}"`,
    media: (name) =>
      `No puedo cambiar ${name}: es un archivo multimedia. Cambio textos, PDF, archivos de Office y archivos dentro de un ZIP.`,
    failed: 'Ahora no he podido cambiar ese archivo. Inténtalo de nuevo en un momento.',
    saveAs: (name, form) => `No puedo leer ${name}. Guárdalo como ${form}, adjúntalo y lo cambio.`,
    onlyRead: (name, form) => `Puedo leer ${name}, pero no escribirlo. Guárdalo como ${form}, adjúntalo y lo cambio.`,
    wordFile: 'archivo de Word (.docx)',
    textFile: 'archivo de texto',
    noText: (name) =>
      `No he podido leer texto en ${name}. Quizá tiene contraseña o solo contiene imágenes. Adjunta una copia con texto legible.`,
    unreadable: (name) => `No he podido leer ${name} lo bastante bien para cambiarlo. Adjúntalo otra vez.`,
    tooLong: (name, length) =>
      `${name} es demasiado largo para cambiarlo de una vez (${length} caracteres, el límite es 5.000.000). Divídelo antes.`,
    notWritten: (name) => `No he podido escribir el cambio en ${name}. El original sigue igual.`,
    partlyRead: (name) =>
      `Solo he podido leer una parte de ${name}, así que no cambio nada. Envíame una copia que pueda leer entera.`,
    cutOff:
      'El archivo cambiado era demasiado largo para una respuesta, y no te envío uno a medias. Pide un cambio más pequeño, o divide el archivo antes.',
    empty: 'No volvió nada, así que nada ha cambiado. Dímelo de otra forma y lo intento de nuevo.',
    unclear:
      'Lo que volvió no era el archivo entero con tu cambio, así que no lo envío. Dímelo de otra forma y lo intento de nuevo.',
    notFound: (name) => `No encuentro en ${name} el lugar que quieres cambiar. Dime algunas palabras que estén ahí.`,
    cellsAlone: (name) =>
      `No pude cambiar ${name} de ese modo. Puedo cambiar celdas y sus colores, y añadir o quitar filas y columnas. No puedo dibujar gráficos en él, ordenarlo ni mover sus columnas. Para un gráfico, pídeme un libro de Excel nuevo con esos números.`,
    // Here both forms bring their article, so it has to stay inside the choice: "con la página 4
    // de 9", but "con las páginas 2, 3 de 9".
    pages: (name, pages, count) =>
      `Aquí está ${name} con ${pages.length === 1 ? 'la página' : 'las páginas'} ${pages.join(', ')} de ${count}.`,
    filled: (name) => `Aquí está ${name}, rellenado:`,
    blank: '(vacío)',
    noChoice: (fields) => `Sin rellenar, porque no existe esa opción: ${fields}.`,
    newPdf: (name) =>
      `Aquí está ${name} con tu cambio. Está hecho de nuevo a partir del texto y puede verse distinto del original.`,
    plainLines: 'Las tablas y las páginas son ahora líneas simples.',
    noPictures: 'Sus imágenes no están en el archivo nuevo.',
    packed: (name) => `Aquí está ${name} como archivo.`,
    tap: 'Toca la tarjeta para descargarlo.',
    asBefore: (request) => `Vuelve a estar como antes de «${request}».`,
    // The verb comes first in one form and the total follows the old lines in both: `lines(3,
    // 1200, 5)` gives "En lugar de 3 de 1200 líneas hay 5 nuevas."
    lines: (gone, all, made) =>
      gone === made
        ? `Han cambiado ${gone} de ${all} líneas.`
        : `En lugar de ${gone} de ${all} líneas hay ${made} nuevas.`,
    cells: (count, first, last) => `Han cambiado ${count} celdas, de ${first} a ${last}.`,
    looks: (cells) => `Nuevo color o letra: ${cells.join(', ')}.`,
    formulas: (cells, isMore) =>
      `${cells.join(', ')}${isMore ? ' …' : ''}: ahí sigue la fórmula, que calcula el número. Si prefieres uno fijo, pídeme solo eso.`,
    emptied: 'Otras fórmulas todavía leen lo que he quitado, así que su lugar sigue ahí, vacío.',
    margin: 'Al margen:',
    zip: (name, files) =>
      `Aquí está ${name} con tu cambio en ${files}: el ZIP completo, los demás archivos exactamente como estaban.`,
    count: (files) => `${files} archivos`,
    more: (files) => `…y ${files} archivos más.`,
    noTextInside: (name) => `En ${name} no encuentro ningún archivo de texto legible para cambiar.`,
    zipGone: (name) =>
      `Todavía puedo leer los archivos de ${name}, pero el ZIP mismo ya no está. Adjúntalo otra vez y lo cambio.`,
    whichFiles: (name) =>
      `No sé qué archivos de ${name} hay que cambiar para eso. Dime uno, o algunas palabras que estén ahí.`,
    takenOut: (path) => `${path} está quitado.`,
    isNew: (path) => `${path} es nuevo.`,
    notRead: (path) => `No he podido leer ${path}, así que se queda como está.`,
    stays: (path, why) => `${path} se queda como está: ${why}`,
    wouldBreak: (path, fault) => `${path} se queda como está, porque con el cambio dejaría de funcionar: ${fault}.`,
    notMade: (path, why) => `${path} no se ha escrito: ${why}`,
    works: 'Cambiando el archivo…',
    unclearPath: (path) => `No sé qué archivo es «${path}», así que lo he dejado como estaba. Dime el nombre exacto.`,
    onlyPart: (path) => `De «${path}» solo volvió una parte, así que sigue igual. Pídeme solo ese archivo.`,
    refusedPath: (path) => `«${path}» no se ha escrito: el control de seguridad no lo permite.`,
    secretIn: (path) => `«${path}» no se ha escrito: parecía contener una contraseña o una clave.`,
    keysGone: (path, keys) => `En «${path}» faltan ahora estas entradas: ${keys}.`,
    fixed: (name, paths) => `📦 **El ZIP cambiado: ${name}**. Cambiado: ${paths}. Los demás archivos están como antes.`,
    // Both this and `secret` ignore their argument, so callers can pass it without asking which
    // language they have.
    refused: () => 'el control de seguridad no lo permite',
    secret: () => 'parecía contener una contraseña o una clave',
  },
  fr: {
    attach: "Joins le fichier que tu veux modifier et redis-le-moi. J'ai besoin du fichier lui-même.",
    whichOf: (names) => `Quel fichier veux-tu dire : ${names} ? Dis-moi son nom.`,
    meant: (name) => `Je veux dire "${name}"`,
    media: (name) =>
      `Je ne peux pas modifier ${name} : c'est un fichier multimédia. Je modifie des textes, des PDF, des fichiers Office et des fichiers dans un ZIP.`,
    failed: "Je n'ai pas pu modifier ce fichier pour le moment. Réessaie dans un instant.",
    saveAs: (name, form) => `Je ne peux pas lire ${name}. Enregistre-le en ${form}, joins-le, et je le modifie.`,
    // The gap follows "en", which takes no article in French; `wordFile` and `textFile` of this
    // set are bare nouns for that reason.
    onlyRead: (name, form) =>
      `Je peux lire ${name}, mais pas l'écrire. Enregistre-le en ${form}, joins-le, et je le modifie.`,
    wordFile: 'fichier Word (.docx)',
    textFile: 'fichier texte',
    noText: (name) =>
      `Je n'ai pu lire aucun texte dans ${name}. Il a peut-être un mot de passe, ou ne contient que des images. Joins une copie avec du texte lisible.`,
    unreadable: (name) => `Je n'ai pas pu lire ${name} assez bien pour le modifier. Joins-le encore une fois.`,
    // The limit is written with spaces between the thousands, as is usual in French. A search for
    // "5,000,000" or "5.000.000" does not find this sentence.
    tooLong: (name, length) =>
      `${name} est trop long pour être modifié d'un coup (${length} caractères, la limite est de 5 000 000). Divise-le d'abord.`,
    notWritten: (name) => `Je n'ai pas pu écrire la modification dans ${name}. L'original est intact.`,
    partlyRead: (name) =>
      `Je n'ai pu lire qu'une partie de ${name}, alors je ne change rien. Envoie-moi une copie que je peux lire en entier.`,
    cutOff:
      "Le fichier modifié était trop long pour une réponse, et je n'en envoie pas une moitié. Demande une modification plus petite, ou divise d'abord le fichier.",
    empty: "Rien n'est revenu, alors rien n'a changé. Dis-le autrement et je réessaie.",
    unclear:
      "Ce qui est revenu n'était pas le fichier entier avec ta modification, alors je ne l'envoie pas. Dis-le autrement et je réessaie.",
    notFound: (name) =>
      `Je ne trouve pas dans ${name} l'endroit que tu veux modifier. Dis-moi quelques mots qui s'y trouvent.`,
    cellsAlone: (name) =>
      `Je n'ai pas pu modifier ${name} de cette façon. Je peux changer des cellules et leurs couleurs, et ajouter ou enlever des lignes et des colonnes. Je ne peux pas y dessiner de graphiques, le trier ni déplacer ses colonnes. Pour un graphique, demande-moi un nouveau classeur avec ces chiffres.`,
    // Between the pages and the total stands "sur", so [2, 3] of 9 reads "avec les pages 2, 3 sur
    // 9".
    pages: (name, pages, count) =>
      `Voici ${name} avec ${pages.length === 1 ? 'la page' : 'les pages'} ${pages.join(', ')} sur ${count}.`,
    filled: (name) => `Voici ${name}, rempli :`,
    blank: '(vide)',
    noChoice: (fields) => `Non rempli, car ce choix n'existe pas : ${fields}.`,
    newPdf: (name) =>
      `Voici ${name} avec ta modification. Il est refait à partir du texte et peut être différent de l'original.`,
    plainLines: 'Les tableaux et les pages sont maintenant de simples lignes.',
    noPictures: 'Ses images ne sont pas dans le nouveau fichier.',
    packed: (name) => `Voici ${name} en fichier.`,
    tap: 'Touche la carte pour le télécharger.',
    asBefore: (request) => `C’est de nouveau comme avant « ${request} ».`,
    lines: (gone, all, made) =>
      gone === made
        ? `${gone} lignes sur ${all} ont changé.`
        : `${gone} lignes sur ${all} ont laissé place à ${made} nouvelles.`,
    cells: (count, first, last) => `${count} cellules ont changé, de ${first} à ${last}.`,
    looks: (cells) => `Nouvelle couleur ou police : ${cells.join(', ')}.`,
    // French has a space before the colon, so the cells and the dots for more of them are followed
    // by " :", as in "B5, C5 … : la formule".
    formulas: (cells, isMore) =>
      `${cells.join(', ')}${isMore ? ' …' : ''} : la formule y est restée et calcule le nombre. Si tu en veux un fixe, demande-moi seulement cela.`,
    emptied: 'D’autres formules lisent encore ce que j’ai retiré : sa place reste donc là, vide.',
    margin: 'Dans la marge :',
    zip: (name, files) =>
      `Voici ${name} avec ta modification dans ${files} : le ZIP entier, les autres fichiers exactement comme avant.`,
    count: (files) => `${files} fichiers`,
    more: (files) => `…et ${files} autres fichiers.`,
    noTextInside: (name) => `Je ne trouve dans ${name} aucun fichier texte lisible à modifier.`,
    zipGone: (name) =>
      `Je peux encore lire les fichiers de ${name}, mais le ZIP lui-même n'est plus là. Joins-le de nouveau et je le modifie.`,
    whichFiles: (name) =>
      `Je ne sais pas quels fichiers de ${name} il faut modifier pour cela. Nommes-en un, ou quelques mots qui s'y trouvent.`,
    takenOut: (path) => `${path} est retiré.`,
    isNew: (path) => `${path} est nouveau.`,
    notRead: (path) => `Je n'ai pas pu lire ${path}, il reste tel quel.`,
    stays: (path, why) => `${path} reste tel quel : ${why}`,
    // The same rule as in English: `fault` is a fragment, and the full stop comes from here.
    wouldBreak: (path, fault) =>
      `${path} reste tel quel, car la modification l'aurait empêché de fonctionner : ${fault}.`,
    notMade: (path, why) => `${path} n'a pas été écrit : ${why}`,
    works: 'Je modifie le fichier…',
    unclearPath: (path) => `Je ne sais pas quel fichier est « ${path} », il reste tel quel. Dis-moi son nom exact.`,
    onlyPart: (path) =>
      `Seule une partie de « ${path} » est revenue, il reste donc tel quel. Demande-moi ce fichier seul.`,
    refusedPath: (path) => `« ${path} » n'a pas été écrit : le contrôle de sécurité ne le permet pas.`,
    secretIn: (path) => `« ${path} » n'a pas été écrit : il semblait contenir un mot de passe ou une clé.`,
    keysGone: (path, keys) => `Dans « ${path} », ces entrées manquent maintenant : ${keys}.`,
    fixed: (name, paths) =>
      `📦 **Le ZIP modifié : ${name}**. Modifié : ${paths}. Les autres fichiers sont comme avant.`,
    refused: () => 'le contrôle de sécurité ne le permet pas',
    secret: () => 'il semblait contenir un mot de passe ou une clé',
  },
  it: {
    attach: 'Allega il file che vuoi modificare e dimmelo ancora una volta. Mi serve il file stesso.',
    whichOf: (names) => `Quale file intendi: ${names}? Dimmi il nome.`,
    meant: (name) => `Intendo "${name}"`,
    media: (name) =>
      `Non posso modificare ${name}: è un file multimediale. Modifico testi, PDF, file di Office e file dentro uno ZIP.`,
    failed: 'Adesso non sono riuscito a modificare quel file. Riprova tra un momento.',
    saveAs: (name, form) => `Non riesco a leggere ${name}. Salvalo come ${form}, allegalo e lo modifico.`,
    onlyRead: (name, form) => `Posso leggere ${name}, ma non scriverlo. Salvalo come ${form}, allegalo e lo modifico.`,
    wordFile: 'file Word (.docx)',
    textFile: 'file di testo',
    noText: (name) =>
      `Non sono riuscito a leggere testo in ${name}. Forse ha una password o contiene solo immagini. Allega una copia con testo leggibile.`,
    unreadable: (name) => `Non sono riuscito a leggere ${name} abbastanza bene per modificarlo. Allegalo di nuovo.`,
    tooLong: (name, length) =>
      `${name} è troppo lungo per essere modificato in una volta (${length} caratteri, il limite è 5.000.000). Dividilo prima.`,
    notWritten: (name) => `Non sono riuscito a scrivere la modifica in ${name}. L’originale è intatto.`,
    partlyRead: (name) =>
      `Ho potuto leggere solo una parte di ${name}, quindi non cambio niente. Mandami una copia che posso leggere per intero.`,
    cutOff:
      'Il file modificato era troppo lungo per una risposta, e non te ne mando uno a metà. Chiedi una modifica più piccola, o dividi prima il file.',
    empty: 'Non è tornato niente, quindi non è cambiato niente. Dimmelo in un altro modo e riprovo.',
    unclear:
      'Quello che è tornato non era il file intero con la tua modifica, quindi non lo mando. Dimmelo in un altro modo e riprovo.',
    notFound: (name) => `Non trovo in ${name} il punto che vuoi modificare. Dimmi qualche parola che sta lì.`,
    cellsAlone: (name) =>
      `Non sono riuscito a cambiare ${name} in questo modo. Posso cambiare celle e i loro colori, e aggiungere o togliere righe e colonne. Non posso disegnarvi grafici, ordinarlo né spostare le sue colonne. Per un grafico, chiedimi un nuovo file Excel con questi numeri.`,
    // The singular and the plural have different articles, so noun and article are chosen
    // together: "con la pagina 4 di 9" and "con le pagine 2, 3 di 9".
    pages: (name, pages, count) =>
      `Ecco ${name} con ${pages.length === 1 ? 'la pagina' : 'le pagine'} ${pages.join(', ')} di ${count}.`,
    filled: (name) => `Ecco ${name}, compilato:`,
    blank: '(vuoto)',
    noChoice: (fields) => `Non compilato, perché quella scelta non c’è: ${fields}.`,
    newPdf: (name) =>
      `Ecco ${name} con la tua modifica. È rifatto a partire dal testo e può apparire diverso dall’originale.`,
    plainLines: 'Tabelle e pagine ora sono semplici righe.',
    noPictures: 'Le sue immagini non sono nel nuovo file.',
    packed: (name) => `Ecco ${name} come file.`,
    tap: 'Tocca la scheda per scaricarlo.',
    asBefore: (request) => `È di nuovo com’era prima di «${request}».`,
    // Counted as in the other sets: equal numbers read as changed lines, unequal ones as new lines
    // in the place of old ones, so `lines(3, 1200, 5)` gives "Al posto di 3 righe su 1200 ce ne
    // sono 5 nuove."
    lines: (gone, all, made) =>
      gone === made
        ? `Sono cambiate ${gone} righe su ${all}.`
        : `Al posto di ${gone} righe su ${all} ce ne sono ${made} nuove.`,
    cells: (count, first, last) => `Sono cambiate ${count} celle, da ${first} a ${last}.`,
    looks: (cells) => `Nuovo colore o carattere: ${cells.join(', ')}.`,
    formulas: (cells, isMore) =>
      `${cells.join(', ')}${isMore ? ' …' : ''}: lì è rimasta la formula, che calcola il numero. Se ne vuoi uno fisso, chiedimi solo quello.`,
    emptied: 'Altre formule leggono ancora ciò che ho tolto, quindi il suo posto resta lì, vuoto.',
    margin: 'A margine:',
    zip: (name, files) =>
      `Ecco ${name} con la tua modifica in ${files}: lo ZIP intero, gli altri file esattamente com’erano.`,
    // "file" has the same form in the plural in Italian, so "12 file" is complete and needs no
    // ending.
    count: (files) => `${files} file`,
    more: (files) => `…e altri ${files} file.`,
    noTextInside: (name) => `In ${name} non trovo nessun file di testo leggibile da modificare.`,
    zipGone: (name) =>
      `Posso ancora leggere i file in ${name}, ma lo ZIP stesso non c’è più. Allegalo di nuovo e lo modifico.`,
    whichFiles: (name) =>
      `Non so quali file di ${name} vanno cambiati per questo. Dimmene uno, o qualche parola che sta lì.`,
    takenOut: (path) => `${path} è stato tolto.`,
    isNew: (path) => `${path} è nuovo.`,
    notRead: (path) => `Non sono riuscito a leggere ${path}, quindi resta com’è.`,
    stays: (path, why) => `${path} resta com’è: ${why}`,
    wouldBreak: (path, fault) => `${path} resta com’è, perché con la modifica non avrebbe più funzionato: ${fault}.`,
    notMade: (path, why) => `${path} non è stato scritto: ${why}`,
    works: 'Modifico il file…',
    unclearPath: (path) => `Non so quale file sia «${path}», quindi resta com’era. Dimmi il nome esatto.`,
    onlyPart: (path) => `Di «${path}» è tornata solo una parte, quindi resta com’era. Chiedimi solo quel file.`,
    refusedPath: (path) => `«${path}» non è stato scritto: il controllo di sicurezza non lo permette.`,
    secretIn: (path) => `«${path}» non è stato scritto: sembrava contenere una password o una chiave.`,
    keysGone: (path, keys) => `In «${path}» ora mancano queste voci: ${keys}.`,
    fixed: (name, paths) => `📦 **Lo ZIP modificato: ${name}**. Modificato: ${paths}. Gli altri file sono com’erano.`,
    refused: () => 'il controllo di sicurezza non lo permette',
    secret: () => 'sembrava contenere una password o una chiave',
  },
  pt: {
    attach: 'Anexe o arquivo que você quer alterar e diga de novo. Preciso do próprio arquivo.',
    whichOf: (names) => `Que arquivo você quer dizer: ${names}? Diga o nome.`,
    // One of the patterns of `meantIn`. It is close to the Spanish one, but "Quero dizer" and
    // "Quiero decir" differ from the third letter on, so neither answer is taken for the other.
    meant: (name) => `Quero dizer "${name}"`,
    media: (name) =>
      `Não posso alterar ${name}: é um arquivo de mídia. Eu altero textos, PDFs, arquivos do Office e arquivos dentro de um ZIP.`,
    failed: 'Não consegui alterar esse arquivo agora. Tente de novo daqui a pouco.',
    saveAs: (name, form) => `Não consigo ler ${name}. Salve como ${form}, anexe e eu altero.`,
    onlyRead: (name, form) => `Consigo ler ${name}, mas não gravar. Salve como ${form}, anexe e eu altero.`,
    wordFile: 'arquivo do Word (.docx)',
    textFile: 'arquivo de texto',
    noText: (name) =>
      `Não consegui ler nenhum texto em ${name}. Talvez tenha senha ou só contenha imagens. Anexe uma cópia com texto legível.`,
    unreadable: (name) => `Não consegui ler ${name} bem o bastante para alterar. Anexe de novo.`,
    tooLong: (name, length) =>
      `${name} é longo demais para alterar de uma vez (${length} caracteres, o limite é 5.000.000). Divida antes.`,
    notWritten: (name) => `Não consegui gravar a alteração em ${name}. O original continua igual.`,
    partlyRead: (name) =>
      `Só consegui ler uma parte de ${name}, então não altero nada. Envie uma cópia que eu possa ler inteira.`,
    cutOff:
      'O arquivo alterado ficou longo demais para uma resposta, e não envio um pela metade. Peça uma alteração menor, ou divida o arquivo antes.',
    empty: 'Não voltou nada, então nada mudou. Diga de outra forma e eu tento de novo.',
    unclear:
      'O que voltou não era o arquivo inteiro com a sua alteração, então não envio. Diga de outra forma e eu tento de novo.',
    notFound: (name) => `Não encontro em ${name} o lugar que você quer alterar. Diga algumas palavras que estão lá.`,
    cellsAlone: (name) =>
      `Não consegui alterar ${name} dessa forma. Posso alterar células e as suas cores, e acrescentar ou tirar linhas e colunas. Não consigo desenhar gráficos nele, ordená-lo nem mover as suas colunas. Para um gráfico, peça-me um novo arquivo do Excel com esses números.`,
    // The articles go with the nouns here too: "com a página 4 de 9", "com as páginas 2, 3 de 9".
    pages: (name, pages, count) =>
      `Aqui está ${name} com ${pages.length === 1 ? 'a página' : 'as páginas'} ${pages.join(', ')} de ${count}.`,
    filled: (name) => `Aqui está ${name}, preenchido:`,
    blank: '(vazio)',
    noChoice: (fields) => `Não preenchido, porque essa opção não existe: ${fields}.`,
    newPdf: (name) =>
      `Aqui está ${name} com a sua alteração. Foi refeito a partir do texto e pode ficar diferente do original.`,
    plainLines: 'Tabelas e páginas são agora linhas simples.',
    noPictures: 'As imagens não estão no novo arquivo.',
    packed: (name) => `Aqui está ${name} como arquivo.`,
    tap: 'Toque no cartão para baixar.',
    asBefore: (request) => `Está de novo como antes de “${request}”.`,
    lines: (gone, all, made) =>
      gone === made ? `${gone} de ${all} linhas mudaram.` : `No lugar de ${gone} de ${all} linhas há ${made} novas.`,
    cells: (count, first, last) => `${count} células mudaram, de ${first} a ${last}.`,
    looks: (cells) => `Nova cor ou letra: ${cells.join(', ')}.`,
    // The dots belong to the list of cells, so they stand before the colon and have their space
    // within the choice; without more cells no stray space is left.
    formulas: (cells, isMore) =>
      `${cells.join(', ')}${isMore ? ' …' : ''}: a fórmula continua ali e calcula o número. Se você quer um número fixo, peça só isso.`,
    emptied: 'Outras fórmulas ainda leem o que retirei, por isso o lugar continua lá, vazio.',
    margin: 'Na margem:',
    zip: (name, files) =>
      `Aqui está ${name} com a sua alteração em ${files}: o ZIP inteiro, os outros arquivos exatamente como estavam.`,
    count: (files) => `${files} arquivos`,
    more: (files) => `…e mais ${files} arquivos.`,
    noTextInside: (name) => `Em ${name} não encontro nenhum arquivo de texto legível para alterar.`,
    zipGone: (name) =>
      `Ainda consigo ler os arquivos de ${name}, mas o próprio ZIP não está mais aqui. Anexe de novo e eu altero.`,
    whichFiles: (name) =>
      `Não sei que arquivos de ${name} precisam mudar para isso. Diga um, ou algumas palavras que estão lá.`,
    takenOut: (path) => `${path} foi retirado.`,
    isNew: (path) => `${path} é novo.`,
    notRead: (path) => `Não consegui ler ${path}, então fica como está.`,
    stays: (path, why) => `${path} fica como está: ${why}`,
    wouldBreak: (path, fault) => `${path} fica como está, porque com a alteração deixaria de funcionar: ${fault}.`,
    notMade: (path, why) => `${path} não foi escrito: ${why}`,
    works: 'Alterando o arquivo…',
    unclearPath: (path) => `Não sei qual arquivo é “${path}”, então ficou como estava. Diga o nome exato.`,
    onlyPart: (path) => `De “${path}” só voltou uma parte, então ficou como estava. Peça só esse arquivo.`,
    refusedPath: (path) => `“${path}” não foi escrito: a verificação de segurança não permite.`,
    secretIn: (path) => `“${path}” não foi escrito: parecia conter uma senha ou uma chave.`,
    keysGone: (path, keys) => `Em “${path}” agora faltam estas entradas: ${keys}.`,
    fixed: (name, paths) => `📦 **O ZIP alterado: ${name}**. Alterado: ${paths}. Os outros arquivos estão como antes.`,
    // The same check in other words than in `refusedPath`, so a new wording has to be made in
    // both.
    refused: () => 'a verificação de segurança não permite',
    secret: () => 'parecia conter uma senha ou uma chave',
  },
  zh: {
    attach: '请附上要修改的文件，再说一遍。我需要文件本身。',
    whichOf: (names) => `你指的是哪个文件：${names}？请告诉我名称。`,
    // The space before the first quotation mark is part of the pattern: an answer typed without it
    // does not match.
    meant: (name) => `我指的是 "${name}"`,
    media: (name) => `我无法修改 ${name}：它是媒体文件。我可以修改文本、PDF、Office 文件和 ZIP 里的文件。`,
    failed: '刚才没能修改这个文件，请稍后再试。',
    saveAs: (name, form) => `我无法读取 ${name}。请另存为 ${form} 并附上，我来修改。`,
    // No space stands before the gap. The name of the Word form in this set starts with its own,
    // to part the Latin letters from the Chinese, while "文本文件" needs none.
    onlyRead: (name, form) => `我能读取 ${name}，但无法写入这种格式。请另存为${form}并附上，我来修改。`,
    wordFile: ' Word 文件（.docx）',
    textFile: '文本文件',
    noText: (name) => `在 ${name} 里读不到文字。它可能有密码，或只有图片。请附上一份文字可读的副本。`,
    unreadable: (name) => `${name} 读得不够清楚，无法修改。请重新附上。`,
    tooLong: (name, length) => `${name} 太长，无法一次修改（${length} 个字符，上限 5,000,000）。请先拆分。`,
    notWritten: (name) => `没能把修改写入 ${name}，原文件没有变。`,
    partlyRead: (name) => `${name} 我只读到一部分，所以不做修改。请发一份我能完整读取的副本。`,
    cutOff: '修改后的文件超出了回复长度，我不会发送不完整的文件。请要求较小的修改，或先拆分文件。',
    empty: '没有返回内容，所以什么都没有改。请换个说法，我再试一次。',
    unclear: '返回的不是包含你修改的完整文件，所以我没有发送。请换个说法，我再试一次。',
    notFound: (name) => `在 ${name} 里找不到你要修改的地方。请告诉我那里的几个词。`,
    cellsAlone: (name) =>
      `我无法这样修改 ${name}。我可以修改单元格及其颜色，并增删行和列；我无法在其中绘制图表、排序或移动列。需要图表时，请让我用这些数字新建一个 Excel 文件。`,
    // Nothing is chosen by number, since the noun has no plural in Chinese. The sentence says
    // which pages were kept and that the original had `count`: [2, 3] of 9 gives "保留了第 2、3 页，原共 9
    // 页".
    pages: (name, pages, count) => `这是 ${name}，保留了第 ${pages.join('、')} 页，原共 ${count} 页。`,
    filled: (name) => `这是填好的 ${name}：`,
    blank: '（空）',
    noChoice: (fields) => `没有填写，因为没有这个选项：${fields}。`,
    newPdf: (name) => `这是修改后的 ${name}。它根据文字重新生成，版式可能与原件不同。`,
    plainLines: '表格和分页现在是普通文本行。',
    noPictures: '新文件里没有原来的图片。',
    packed: (name) => `这是 ${name} 文件。`,
    tap: '点按卡片即可下载。',
    asBefore: (request) => `已恢复到“${request}”之前的样子。`,
    // The total comes first in the sentence, although it is the second parameter: `lines(3, 1200,
    // 5)` gives "1200 行中的 3 行换成了 5 行新内容。" Putting the parameters in the order of the words would
    // mix up the numbers.
    lines: (gone, all, made) =>
      gone === made ? `${all} 行中有 ${gone} 行已修改。` : `${all} 行中的 ${gone} 行换成了 ${made} 行新内容。`,
    cells: (count, first, last) => `${count} 个单元格已修改，从 ${first} 到 ${last}。`,
    looks: (cells) => `颜色或字体已更改：${cells.join('、')}。`,
    // Lists are joined with "、" here, and the mark for more cells is the Chinese one without a
    // space before it.
    formulas: (cells, isMore) =>
      `${cells.join('、')}${isMore ? '……' : ''}：那里仍是公式，数字由它算出。如果想要固定的数字，请单独告诉我。`,
    emptied: '其他公式仍在读取我移除的内容，所以它的位置还在，只是空了。',
    margin: '批注：',
    zip: (name, files) => `这是修改后的 ${name}，改动在 ${files}：完整的 ZIP，其他文件保持原样。`,
    count: (files) => `${files} 个文件`,
    more: (files) => `…还有 ${files} 个文件。`,
    noTextInside: (name) => `在 ${name} 里找不到可以修改的文本文件。`,
    zipGone: (name) => `${name} 里的文件还能读取，但 ZIP 本身已经不在了。请重新附上，我来修改。`,
    whichFiles: (name) => `我不确定要修改 ${name} 里的哪些文件。请说出一个文件，或那里的几个词。`,
    takenOut: (path) => `${path} 已移除。`,
    isNew: (path) => `${path} 是新的。`,
    notRead: (path) => `无法读取 ${path}，它保持原样。`,
    stays: (path, why) => `${path} 保持原样：${why}`,
    wouldBreak: (path, fault) => `${path} 保持原样，因为修改会让它无法使用：${fault}。`,
    notMade: (path, why) => `${path} 没有写入：${why}`,
    works: '正在修改文件…',
    unclearPath: (path) => `不确定“${path}”指哪个文件，所以没有改动。请告诉我准确的文件名。`,
    onlyPart: (path) => `“${path}”只返回了一部分，所以没有改动。请单独要求修改这个文件。`,
    refusedPath: (path) => `“${path}”没有写入：安全检查不允许。`,
    secretIn: (path) => `“${path}”没有写入：里面似乎有密码或密钥。`,
    keysGone: (path, keys) => `“${path}”里现在缺少这些项：${keys}。`,
    fixed: (name, paths) => `📦 **修改后的 ZIP：${name}**。已修改：${paths}。其他文件保持原样。`,
    // Without the full stop that `refusedPath` has, since a sentence around it may go on.
    refused: () => '安全检查不允许',
    secret: () => '里面似乎有密码或密钥',
  },
}

/** In the language that the user writes here. */
export function editRepliesIn({ messages }: Pick<Chat, 'messages'>): EditReplies {
  // Two cases end in English: no tongue was found, or one that has no set, which includes English
  // itself. Because the choice is made anew from the messages at each call, the language can
  // change in the middle of a chat.
  return replies[latestTongue(messages) ?? ''] ?? english
}

/**
 * No wording of `meant` contains this character, so a split at it hits the place of the name and
 * nothing else. A space or a quotation mark would also be found in the words around.
 */
const gap = '\u0000'
const answers = [english, ...Object.values(replies)].map(({ meant }) => meant(gap).split(gap) as [string, string])

/** The name in such an answer, in whatever language it was offered. */
export function meantIn(text: string): string | undefined {
  // The patterns begin and end with visible characters, so a blank or a line break around the
  // answer would keep it from matching.
  const said = text.trim()
  // Both ends have to fit exactly, capitals included. No start is the beginning of another, so the
  // order of the languages decides nothing, and an answer is recognised even if the chat has moved
  // on to another tongue.
  const own = answers.find(([start, end]) => said.startsWith(start) && said.endsWith(end))
  return own && said.slice(own[0].length, said.length - own[1].length)
}
