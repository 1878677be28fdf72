/*
 * Holds what the app says about files it makes or changes, in seven languages, and picks the set
 * that fits a chat. `repliesIn` looks up the tongue that `latestTongue` finds in the messages and
 * falls back to English; its caller then fills names, counts or lists into the sentence. `notMade`
 * goes one step further and joins two sentences of the same set: which kind of file failed, and
 * which fault was in the way. Each set has the shape of `Replies`, so a sentence added there has
 * to be written in all the languages before the types agree.
 */
import type { Chat } from '#core/records'
import type { PaperKind } from '#files/office-writer/of-answer'
import { latestTongue } from '#rules/language/languages'

/** What keeps a text from becoming a file, for whoever asked for it. */
export interface Fault {
  /**
   * These names are also the keys of `faults`, so a new kind needs its sentence in each language.
   * The sentences for `formulas`, `unfinished` and `noSheet` print `at` and read badly without it;
   * the other three ignore it.
   */
  kind: 'formulas' | 'unfinished' | 'noTable' | 'noSheet' | 'letters' | 'other'
  /** The cells, words or names that it is about. */
  at?: readonly string[]
}

/** What is said with each file that the app makes, in the languages in which one can be ordered without a model. */
interface Replies {
  /**
   * The sentences set the name between double asterisks, which is bold in Markdown, so it is
   * passed bare.
   */
  here: (name: string) => string
  /**
   * `shown` is a finished list in one string. The sentence goes on with its own full stop, so the
   * list should not end with one.
   */
  gaps: (shown: string) => string
  /**
   * Only a count of 1 is treated apart, and 0 would still give a sentence about missing pictures.
   * Ask for it only when at least one is missing.
   */
  pictures: (count: number) => string
  /**
   * A plain string, as nothing in it varies. The fields below without parameters are read and not
   * called.
   */
  remade: string
  /** A model has written it, and knew only a part of these files. */
  partly: (names: string) => string
  /** `why` is a sentence of its own. */
  notMade: (kind: PaperKind, why: string) => string
  /**
   * Takes the names already joined to one string, while `Fault.at` is a list; `notMade` does the
   * joining. A sentence that needs no names may leave the parameter out, which TypeScript accepts.
   */
  faults: Readonly<Record<Fault['kind'], (at: string) => string>>
  /** Of the words of a PDF that was read again, so many stand there. */
  verified: (percent: number) => string
  /**
   * For a PDF whose content could not be compared on this device. It claims less than `verified`:
   * only that the PDF is real and has the right name, so the two must not be swapped.
   */
  unread: string
  /**
   * The opposite of `verified`: it admits that text is missing, without saying which.
   */
  mismatch: string
  /**
   * Names neither the kind of file nor a cause. Where both are known, `notMade` tells the user
   * more.
   */
  noFile: string
  noText: (name: string) => string
  /**
   * `list` is set between blank lines, and the user is asked to reply with a number. So its
   * entries must come with their numbers already written; none are added here.
   */
  which: (name: string, list: string) => string
  /** A file that was changed; `isNew` when most of it is. */
  edited: (name: string, isNew: boolean) => string
  /**
   * Also the message of the `Refusal` that `unchanged` builds in src/files/refusal.ts. The name
   * stands here without the marks for bold.
   */
  stayed: (name: string) => string
  /**
   * `names` is one joined string that stands in the middle of a question, so it needs no
   * punctuation at its end.
   */
  whichFile: (names: string) => string
}

/**
 * Stands outside the table below because it is the fallback. English has no key there: it is
 * reached when the lookup finds nothing, just like a language that has no set.
 */
const english: Replies = {
  here: (name) => `Here is **${name}**.`,
  gaps: (shown) => `Still to be filled in: ${shown}. Tell me, and I'll put it in.`,
  // 1 gives "1 picture could not be had." and 3 gives "3 pictures could not be had."; the verb
  // fits both.
  pictures: (count) => `${count} ${count === 1 ? 'picture' : 'pictures'} could not be had.`,
  partly: (names) => `I could only read a part of ${names} for this, so something may be missing.`,
  remade: 'It was made from the text: the layout is new, and pictures are not in it.',
  // The article is looked up together with the noun, since it differs: "an Excel workbook", but "a
  // PDF". A new `PaperKind` needs its entry in this small table in each language.
  notMade: (kind, why) =>
    `I could not make ${{ word: 'a Word document', slides: 'a PowerPoint presentation', sheet: 'an Excel workbook', pdf: 'a PDF' }[kind]} of this. ${why}`,
  faults: {
    formulas: (at) => `These cells can't be worked out: ${at}.`,
    unfinished: (at) => `Something in it still has to be written: ${at}.`,
    // Asks for columns and rows instead of naming a fault, so that the user's next message can
    // supply what was missing.
    noTable: () => 'There is no table in it. Tell me which columns and rows it should have.',
    noSheet: (at) => `One of its formulas asks for the sheet “${at}”, and there is none of that name.`,
    letters: () => 'Nothing on this device can set all of its letters.',
    // The sentence for a fault that fits no other kind: it gives no cause and asks for the content
    // again.
    other: () => 'Tell me once more what should be in it, and I will try again.',
  },
  // The percent sign is added here, so the number is passed as a whole percentage: 98 gives "98%
  // of its text matched", while 0.98 would give "0.98%".
  verified: (percent) =>
    `✓ Verified against your original text: the PDF contains your document, in order (${percent}% of its text matched).`,
  unread: '✓ Checked: a real PDF with the right name. (The full content check could not run on this device.)',
  mismatch: 'Some of its text did not arrive in the file.',
  noFile: 'I could not make that file just now.',
  // Promises that exactly the pasted text goes into the PDF. If that text were ever reworded on
  // its way, this sentence would have to change in each language.
  noText: (name) =>
    `I can create **${name}** — but I don't have the text for it yet in this chat. Paste the document here (or attach the file), and I'll turn exactly that text into the PDF.`,
  which: (name, list) =>
    `I can make that PDF — but there is more than one document it could use. Which one should go into **${name}**?\n\n${list}\n\nReply with the number, and I'll use exactly that text — nothing added, nothing rewritten.`,
  // `isNew` swaps one clause only. With false the user is told that all the rest is exactly as it
  // was, so false may be passed only when that holds.
  edited: (name, isNew) =>
    `Here is **${name}** with your edit — the full file, ${isNew ? 'most of it is new' : 'everything else exactly as it was'}. Tap the card to download it.`,
  stayed: (name) =>
    `I read ${name} but the change didn’t land — it came back exactly as it was. Please say the change differently and I will try again.`,
  whichFile: (names) => `Which file should I change — ${names}? Say the name and I will edit that one.`,
}

/**
 * The keys have to be the codes that `latestTongue` returns. As the type takes any string as a
 * key, a misspelt one raises no error: its language would simply be answered in English.
 */
const replies: Readonly<Record<string, Replies>> = {
  de: {
    here: (name) => `Hier ist **${name}**.`,
    gaps: (shown) => `Noch auszufüllen: ${shown}. Sag es mir, und ich trage es ein.`,
    // Noun and verb both change, "Ein Bild war" but "2 Bilder waren", so the whole sentence is
    // chosen and not just one word as in English.
    pictures: (count) => (count === 1 ? 'Ein Bild war nicht zu bekommen.' : `${count} Bilder waren nicht zu bekommen.`),
    partly: (names) => `Von ${names} konnte ich dafür nur einen Teil lesen. Es kann also etwas fehlen.`,
    remade: 'Es ist aus dem Text gemacht: Das Layout ist neu, und Bilder sind nicht darin.',
    // German negates through the article, "kein PDF" but "keine Excel-Datei". So the "not" lives
    // in the small table, and the sentence around it must not negate again.
    notMade: (kind, why) =>
      `Daraus konnte ich ${{ word: 'kein Word-Dokument', slides: 'keine PowerPoint-Präsentation', sheet: 'keine Excel-Datei', pdf: 'kein PDF' }[kind]} machen. ${why}`,
    faults: {
      formulas: (at) => `Diese Zellen lassen sich nicht berechnen: ${at}.`,
      unfinished: (at) => `Darin ist noch etwas nicht fertig geschrieben: ${at}.`,
      noTable: () => 'Es steht keine Tabelle darin. Sag mir, welche Spalten und Zeilen sie haben soll.',
      noSheet: (at) => `Eine Formel braucht das Blatt „${at}“, und das gibt es nicht.`,
      letters: () => 'Auf diesem Gerät lassen sich nicht alle Buchstaben darstellen.',
      other: () => 'Sag mir noch einmal, was hineinsoll, dann versuche ich es neu.',
    },
    // A space stands before the percent sign in German, Spanish and French, and none in the other
    // sets.
    verified: (percent) =>
      `✓ Mit deinem Text verglichen: Er steht vollständig und in der Reihenfolge im PDF (${percent} %).`,
    unread:
      '✓ Geprüft: ein richtiges PDF mit dem richtigen Namen. (Den Inhalt konnte ich auf diesem Gerät nicht prüfen.)',
    mismatch: 'Ein Teil des Textes ist nicht in der Datei angekommen.',
    noFile: 'Diese Datei konnte ich gerade nicht machen.',
    noText: (name) =>
      `Ich kann **${name}** machen, aber in diesem Chat steht der Text dafür noch nicht. Füge ihn hier ein (oder hänge die Datei an), dann kommt genau dieser Text ins PDF.`,
    which: (name, list) =>
      `Das PDF kann ich machen, aber es kommt mehr als ein Text infrage. Welcher soll in **${name}**?\n\n${list}\n\nAntworte mit der Nummer, dann nehme ich genau diesen Text, ohne etwas zu ändern.`,
    edited: (name, isNew) =>
      `Hier ist **${name}** mit deiner Änderung: die ganze Datei, ${isNew ? 'das meiste darin ist neu' : 'alles andere genau wie vorher'}. Tippe auf die Karte, um sie herunterzuladen.`,
    stayed: (name) =>
      `Ich habe ${name} gelesen, aber die Änderung ist nicht angekommen: Es ist noch genau wie vorher. Sag sie bitte anders, dann versuche ich es noch einmal.`,
    // The names come before the question mark and the request for a name after it, so the question
    // reads well with two names or with five.
    whichFile: (names) => `Welche Datei soll ich ändern: ${names}? Sag mir den Namen.`,
  },
  es: {
    here: (name) => `Aquí está **${name}**.`,
    gaps: (shown) => `Falta por rellenar: ${shown}. Dímelo y lo pongo.`,
    // The verb follows the count, "pudo" for one and "pudieron" for more, so there are two whole
    // sentences.
    pictures: (count) =>
      count === 1 ? 'Una imagen no se pudo conseguir.' : `${count} imágenes no se pudieron conseguir.`,
    partly: (names) => `De ${names} solo pude leer una parte para esto, así que puede faltar algo.`,
    remade: 'Está hecho a partir del texto: el diseño es nuevo y no lleva imágenes.',
    notMade: (kind, why) =>
      `No he podido hacer con esto ${{ word: 'un documento de Word', slides: 'una presentación de PowerPoint', sheet: 'un archivo de Excel', pdf: 'un PDF' }[kind]}. ${why}`,
    faults: {
      formulas: (at) => `Estas celdas no se pueden calcular: ${at}.`,
      unfinished: (at) => `Queda algo por escribir: ${at}.`,
      noTable: () => 'No contiene ninguna tabla. Dime qué columnas y filas debe tener.',
      noSheet: (at) => `Una fórmula pide la hoja «${at}», y no existe.`,
      letters: () => 'Este dispositivo no puede representar todas sus letras.',
      other: () => 'Dime otra vez qué debe contener y lo intento de nuevo.',
    },
    verified: (percent) => `✓ Comparado con tu texto: está en el PDF, completo y en orden (${percent} %).`,
    unread:
      '✓ Comprobado: un PDF de verdad con el nombre correcto. (El contenido no se pudo comprobar en este dispositivo.)',
    mismatch: 'Una parte del texto no llegó al archivo.',
    noFile: 'Ahora mismo no he podido hacer ese archivo.',
    noText: (name) =>
      `Puedo crear **${name}**, pero en este chat aún no está su texto. Pégalo aquí (o adjunta el archivo) y pondré exactamente ese texto en el PDF.`,
    which: (name, list) =>
      `Puedo hacer ese PDF, pero hay más de un texto posible. ¿Cuál va en **${name}**?\n\n${list}\n\nResponde con el número y usaré exactamente ese texto, sin cambiar nada.`,
    edited: (name, isNew) =>
      `Aquí está **${name}** con tu cambio: el archivo completo, ${isNew ? 'la mayor parte es nueva' : 'todo lo demás exactamente como estaba'}. Toca la tarjeta para descargarlo.`,
    stayed: (name) =>
      `He leído ${name}, pero el cambio no se ha hecho: está exactamente como antes. Dímelo de otra forma y lo intento de nuevo.`,
    // The question opens with "¿" and closes behind the names; both marks have to stay around them
    // when the wording changes.
    whichFile: (names) => `¿Qué archivo cambio: ${names}? Dime el nombre.`,
  },
  fr: {
    here: (name) => `Voici **${name}**.`,
    // French sets a space before the colon, and before the question mark in `which` and
    // `whichFile`. These spaces belong to the text and are no slips.
    gaps: (shown) => `Il reste à remplir : ${shown}. Dis-le-moi et je l'ajoute.`,
    pictures: (count) =>
      count === 1 ? "Une image n'a pas pu être obtenue." : `${count} images n'ont pas pu être obtenues.`,
    partly: (names) => `Je n'ai pu lire qu'une partie de ${names} pour cela : il peut manquer quelque chose.`,
    remade: 'Il est fait à partir du texte : la mise en page est nouvelle, et les images n’y sont pas.',
    // "en faire" already says "of this", so each entry needs only article and noun, "une
    // présentation" beside "un document".
    notMade: (kind, why) =>
      `Je n'ai pas pu en faire ${{ word: 'un document Word', slides: 'une présentation PowerPoint', sheet: 'un fichier Excel', pdf: 'un PDF' }[kind]}. ${why}`,
    faults: {
      formulas: (at) => `Ces cellules ne peuvent pas être calculées : ${at}.`,
      unfinished: (at) => `Il reste quelque chose à écrire : ${at}.`,
      noTable: () => "Il n'y a pas de tableau. Dis-moi quelles colonnes et quelles lignes il doit avoir.",
      noSheet: (at) => `Une formule demande la feuille « ${at} », et elle n'existe pas.`,
      letters: () => 'Cet appareil ne peut pas représenter toutes ses lettres.',
      other: () => "Redis-moi ce qu'il doit contenir, et je réessaie.",
    },
    verified: (percent) => `✓ Comparé à ton texte : il est dans le PDF, complet et dans l'ordre (${percent} %).`,
    unread: "✓ Vérifié : un vrai PDF avec le bon nom. (Le contenu n'a pas pu être vérifié sur cet appareil.)",
    mismatch: "Une partie du texte n'est pas arrivée dans le fichier.",
    noFile: "Je n'ai pas pu faire ce fichier pour le moment.",
    noText: (name) =>
      `Je peux créer **${name}**, mais son texte n'est pas encore dans cette conversation. Colle-le ici (ou joins le fichier), et je mettrai exactement ce texte dans le PDF.`,
    which: (name, list) =>
      `Je peux faire ce PDF, mais plusieurs textes sont possibles. Lequel va dans **${name}** ?\n\n${list}\n\nRéponds avec le numéro, et je prendrai exactement ce texte, sans rien changer.`,
    // The second clause brings its own "et", while the first follows the comma directly. Each has
    // to be read together with "le fichier entier," before it.
    edited: (name, isNew) =>
      `Voici **${name}** avec ta modification : le fichier entier, ${isNew ? 'en grande partie nouveau' : 'et tout le reste comme avant'}. Touche la carte pour le télécharger.`,
    stayed: (name) =>
      `J'ai lu ${name}, mais la modification n'a pas été faite : il est exactement comme avant. Dis-la autrement, et je réessaie.`,
    whichFile: (names) => `Quel fichier dois-je modifier : ${names} ? Dis-moi son nom.`,
  },
  it: {
    here: (name) => `Ecco **${name}**.`,
    gaps: (shown) => `Resta da compilare: ${shown}. Dimmelo e lo inserisco.`,
    // The participle follows the pictures in number: "potuta" for one, "potute" for several.
    pictures: (count) =>
      count === 1 ? 'Un’immagine non si è potuta avere.' : `${count} immagini non si sono potute avere.`,
    partly: (names) => `Di ${names} ho potuto leggere solo una parte: può mancare qualcosa.`,
    remade: 'È fatto a partire dal testo: l’impaginazione è nuova e le immagini non ci sono.',
    // "farne" carries the "of this", as "en faire" does in French, so the entries are again
    // article and noun alone.
    notMade: (kind, why) =>
      `Non sono riuscito a farne ${{ word: 'un documento Word', slides: 'una presentazione PowerPoint', sheet: 'un file Excel', pdf: 'un PDF' }[kind]}. ${why}`,
    faults: {
      formulas: (at) => `Queste celle non si possono calcolare: ${at}.`,
      unfinished: (at) => `Resta ancora qualcosa da scrivere: ${at}.`,
      noTable: () => 'Non contiene nessuna tabella. Dimmi quali colonne e righe deve avere.',
      noSheet: (at) => `Una formula chiede il foglio «${at}», che non esiste.`,
      letters: () => 'Questo dispositivo non può rappresentare tutte le sue lettere.',
      other: () => 'Dimmi ancora una volta che cosa deve contenere e riprovo.',
    },
    verified: (percent) => `✓ Confrontato con il tuo testo: è nel PDF, completo e in ordine (${percent}%).`,
    unread:
      '✓ Controllato: un vero PDF con il nome giusto. (Il contenuto non si è potuto controllare su questo dispositivo.)',
    mismatch: 'Una parte del testo non è arrivata nel file.',
    noFile: 'Adesso non sono riuscito a fare quel file.',
    noText: (name) =>
      `Posso creare **${name}**, ma in questa chat non c’è ancora il suo testo. Incollalo qui (o allega il file) e metterò nel PDF esattamente quel testo.`,
    which: (name, list) =>
      `Posso fare quel PDF, ma i testi possibili sono più di uno. Quale va in **${name}**?\n\n${list}\n\nRispondi con il numero e userò esattamente quel testo, senza cambiare nulla.`,
    edited: (name, isNew) =>
      `Ecco **${name}** con la tua modifica: il file intero, ${isNew ? 'in gran parte nuovo' : 'tutto il resto esattamente com’era'}. Tocca la scheda per scaricarlo.`,
    stayed: (name) =>
      `Ho letto ${name}, ma la modifica non è riuscita: è esattamente com’era. Dimmela in un altro modo e riprovo.`,
    whichFile: (names) => `Quale file devo modificare: ${names}? Dimmi il nome.`,
  },
  pt: {
    here: (name) => `Aqui está **${name}**.`,
    gaps: (shown) => `Falta preencher: ${shown}. Diga-me e eu coloco.`,
    // The verb stays the same for one and for many; only the object at the end changes, "uma
    // imagem" or "3 imagens".
    pictures: (count) =>
      count === 1 ? 'Não foi possível obter uma imagem.' : `Não foi possível obter ${count} imagens.`,
    partly: (names) => `De ${names} só pude ler uma parte para isto, por isso pode faltar algo.`,
    remade: 'Foi feito a partir do texto: o layout é novo e as imagens não estão nele.',
    // Here the article melts into the product's name, "documento do Word", so the entries hold the
    // whole phrase and not a noun to be put behind a fixed article.
    notMade: (kind, why) =>
      `Não consegui fazer disto ${{ word: 'um documento do Word', slides: 'uma apresentação do PowerPoint', sheet: 'um arquivo do Excel', pdf: 'um PDF' }[kind]}. ${why}`,
    faults: {
      formulas: (at) => `Estas células não podem ser calculadas: ${at}.`,
      unfinished: (at) => `Ainda falta escrever alguma coisa: ${at}.`,
      noTable: () => 'Não há nenhuma tabela nele. Diga-me que colunas e linhas ela deve ter.',
      noSheet: (at) => `Uma fórmula pede a planilha “${at}”, que não existe.`,
      letters: () => 'Este aparelho não consegue representar todas as suas letras.',
      other: () => 'Diga-me outra vez o que ele deve conter e eu tento de novo.',
    },
    verified: (percent) => `✓ Comparado com o seu texto: está no PDF, completo e em ordem (${percent}%).`,
    unread: '✓ Verificado: um PDF de verdade com o nome certo. (O conteúdo não pôde ser verificado neste aparelho.)',
    mismatch: 'Uma parte do texto não chegou ao arquivo.',
    noFile: 'Não consegui fazer esse arquivo agora.',
    noText: (name) =>
      `Posso criar **${name}**, mas o texto dele ainda não está nesta conversa. Cole-o aqui (ou anexe o arquivo) e colocarei exatamente esse texto no PDF.`,
    which: (name, list) =>
      `Posso fazer esse PDF, mas há mais de um texto possível. Qual vai em **${name}**?\n\n${list}\n\nResponda com o número e usarei exatamente esse texto, sem mudar nada.`,
    edited: (name, isNew) =>
      `Aqui está **${name}** com a sua alteração: o arquivo inteiro, ${isNew ? 'a maior parte é nova' : 'todo o resto exatamente como estava'}. Toque no cartão para baixá-lo.`,
    stayed: (name) =>
      `Li ${name}, mas a alteração não foi feita: está exatamente como antes. Diga-a de outra forma e eu tento de novo.`,
    whichFile: (names) => `Que arquivo devo alterar: ${names}? Diga-me o nome.`,
  },
  zh: {
    here: (name) => `这是 **${name}**。`,
    gaps: (shown) => `还需要填写：${shown}。告诉我，我来填上。`,
    // Needs no choice by count, as the noun has no plural form: 1 and 3 go into the same sentence.
    pictures: (count) => `有 ${count} 张图片无法取得。`,
    partly: (names) => `为此我只读到了 ${names} 的一部分，可能有遗漏。`,
    remade: '它是根据文字生成的：版式是新的，不含图片。',
    // `why` follows the Chinese full stop without a space, unlike in the other sets.
    notMade: (kind, why) =>
      `我没能把它做成 ${{ word: 'Word 文档', slides: 'PowerPoint 演示文稿', sheet: 'Excel 表格', pdf: 'PDF' }[kind]}。${why}`,
    faults: {
      formulas: (at) => `这些单元格无法计算：${at}。`,
      unfinished: (at) => `里面还有内容没写完：${at}。`,
      noTable: () => '里面没有表格。请告诉我需要哪些列和行。',
      noSheet: (at) => `有一个公式需要工作表“${at}”，但它不存在。`,
      letters: () => '这台设备无法显示其中的所有文字。',
      other: () => '请再说一遍里面要有什么，我再试一次。',
    },
    verified: (percent) => `✓ 已与你的原文核对：内容完整，顺序一致（${percent}%）。`,
    unread: '✓ 已检查：这是名称正确的 PDF。（此设备无法检查全部内容。）',
    mismatch: '有一部分文字没有进入文件。',
    noFile: '我现在没能做出这个文件。',
    noText: (name) =>
      `我可以创建 **${name}**，但这个聊天里还没有它的文字。请把内容粘贴到这里（或附上文件），我会原样放进 PDF。`,
    which: (name, list) =>
      `我可以做这个 PDF，但有不止一份文字可用。哪一份放进 **${name}**？\n\n${list}\n\n请回复编号，我会原样使用那份文字。`,
    // The colon, commas and full stop are the wide Chinese ones, and the clause chosen by `isNew`
    // stands between such a comma and the full stop.
    edited: (name, isNew) =>
      `这是修改后的 **${name}**：完整的文件，${isNew ? '大部分内容是新的' : '其余内容保持原样'}。点按卡片即可下载。`,
    stayed: (name) => `我读了 ${name}，但修改没有生效，内容和原来一样。请换个说法，我再试一次。`,
    whichFile: (names) => `要修改哪个文件：${names}？请告诉我名称。`,
  },
}

/** In the language that the user writes here. */
export function repliesIn({ messages }: Pick<Chat, 'messages'>): Replies {
  // Always gives a complete set: with no tongue found, or one that has no entry, the lookup yields
  // nothing and English steps in. Callers need no check of their own.
  return replies[latestTongue(messages) ?? ''] ?? english
}

/** "I could not make an Excel workbook of this", and what is in the way. */
export function notMade(chat: Pick<Chat, 'messages'>, kind: PaperKind, { kind: fault, at = [] }: Fault): string {
  // Both halves are taken from this one set, so the sentence and its reason cannot end up in
  // different languages.
  const words = repliesIn(chat)
  return words.notMade(kind, words.faults[fault](at.join(', ')))
}
