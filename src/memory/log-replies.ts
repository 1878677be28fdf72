/*
 * Words the answers about the life log in seven languages, so that a caller picks a language once
 * and then fills in ready sentences. `logRepliesTo` asks `tongueOf` for the language of a message,
 * looks it up in `replies` and falls back on `english`. What comes back is one whole set of words,
 * from the names of the measures to the questions and their outcomes, so an answer built from it
 * doesn't mix languages. Amounts, days and spans come in as finished text, and each language
 * decides their order and the marks around them. Nothing here keeps state or reads the log.
 */
import { type CountWords, english as count } from '#memory/life-sums'
import { tongueOf } from '#rules/language/languages'

/** What is said about the life log, in the languages in which it is understood without a model. */
export interface LogReplies extends CountWords {
  /** `sum` is a whole sentence, or empty. */
  logged: (what: string, sum: string) => string
  /**
   * Stands apart from `notChanged` and `kept`: adding, changing and deleting each have their own
   * words for when nothing came of it.
   */
  notLogged: string
  /** How to say what is to be logged. */
  how: string
  /**
   * `what` is set in front of a full stop that the sentence brings along, so it has to come
   * without one.
   */
  changed: (what: string) => string
  notChanged: string
  /**
   * Asks for the new wording of an entry, and quotes the old one so that it's clear which is
   * meant.
   */
  instead: (what: string) => string
  /**
   * `yes` and `no` are worded as answers to this question, and `deleted` and `kept` as what came
   * of each. Whoever rewords one has to read the other four again.
   */
  sure: (what: string) => string
  yes: string
  no: string
  kept: string
  deleted: string
  which: string
  /**
   * Ends in a colon in each language, so entries have to follow it. Where there are none, `none`
   * fits instead.
   */
  are: string
  /**
   * The bare fact. `empty` says the same and goes on to how a first entry is made.
   */
  none: string
  /**
   * Ends in a space, except in Chinese, so that a further sentence can be put right behind it.
   */
  missing: (name: string) => string
  empty: string
  /** `when` is "this week", and may be empty in what follows this one. */
  emptyIn: (when: string) => string
  /**
   * A heading: it ends in a colon, and the entries come after it.
   */
  list: (when: string) => string
  /**
   * `left` is how many entries are not shown, and not how many there are.
   */
  more: (left: number) => string
  noneOf: (name: string, when: string) => string
  /**
   * The frame for a result: name, span and then `what`, closed by a full stop. What `from`, `most`
   * and `average` return has no full stop of its own, so it can be part of `what`.
   */
  sum: (name: string, when: string, what: string) => string
  /**
   * Brings its own spaces, or in Chinese the mark “、” without any, so the parts are joined with
   * nothing added.
   */
  and: string
  /** Stands behind a sum. */
  from: (entries: number) => string
  /**
   * Takes amount and day apart from each other, since the languages don't agree on which comes
   * first: English begins with the amount, German and Chinese with the day.
   */
  most: (amount: string, day: string) => string
  /**
   * Gets the number itself and not a finished phrase, because the noun behind it depends on
   * whether it is one.
   */
  average: (amount: string, entries: number) => string
  /** No entry has such a note. */
  without: (about: string) => string
}

/**
 * Puts the space before a part that may be missing. "this week" becomes " this week" and an empty
 * text stays empty, so `list` gives "In your log this week:" or "In your log:", with no stray
 * space before the colon.
 */
const spaced = (when: string) => when && ` ${when}`

/**
 * Language, names, units and the word before a day come from `count`, where the other languages
 * spell them out themselves. It stands outside `replies` because it is what is used when nothing
 * is found there.
 */
const english: LogReplies = {
  ...count,
  // With "5 km" and no sum this reads "Logged — 5 km. You can see it in Settings…". A sum of "That
  // makes 12 km." goes between the two, and needs its own full stop because none is added here.
  // The name of the place in Settings is repeated in `more` and in the other languages, so a new
  // name has to be put into both lines of each.
  logged: (what, sum) => `Logged — ${what}.${spaced(sum)} You can see it in Settings under Budget & health.`,
  notLogged: 'Nothing was logged.',
  how: 'What shall I log? Say it with its number, as in “I ran 5 km, log it” or “12 euros for lunch, log it”.',
  changed: (what) => `Changed — ${what}.`,
  notChanged: 'Nothing was changed.',
  instead: (what) => `What should “${what}” say instead?`,
  sure: (what) => `Delete “${what}” from your log?`,
  yes: 'Yes, delete it',
  no: 'Keep it',
  kept: 'Kept it — nothing deleted.',
  deleted: 'Deleted.',
  which: 'Which entry do you mean?',
  are: 'The latest are:',
  none: 'Nothing is logged yet.',
  missing: (name) => `I have nothing called "${name}". `,
  empty: 'Nothing is logged yet — say “I ran 5 km, log it”, and I keep count.',
  // `when` goes in without `spaced`, so an empty one would leave a gap before the full stop. For a
  // log with nothing in it at all there is `empty`.
  emptyIn: (when) => `Nothing is logged ${when}.`,
  list: (when) => `In your log${spaced(when)}:`,
  more: (left) => `…and ${left} more in Settings under Budget & health.`,
  // The name is in the middle of the sentence, so "Running" becomes "running" here. The other
  // languages quote it and keep its capital. The user is told to say “log it”, so these words have
  // to stay ones that are understood as an order.
  noneOf: (name, when) =>
    `Nothing is logged for ${name.toLowerCase()}${spaced(when)}. Say it with its number and “log it”, and I keep count.`,
  sum: (name, when, what) => `${name}${spaced(when)}: ${what}.`,
  and: ' and ',
  // Begins with its comma, to be put straight behind an amount: "12 km" and 3 entries give "12 km,
  // from 3 entries".
  from: (entries) => `, from ${entries} entries`,
  most: (amount, day) => `${amount} on ${day} is the most`,
  // One entry gives "5 km on average, from 1 entry", two give "from 2 entries".
  average: (amount, entries) => `${amount} on average, from ${entries} ${entries === 1 ? 'entry' : 'entries'}`,
  without: (about) => `No entry speaks of “${about}”. All together:`,
}

/**
 * Keyed by what `tongueOf` returns. Each language has to fill in the whole of `LogReplies`, so a
 * sentence added there doesn't compile until it is translated everywhere. Units are pairs of one
 * and many, and both forms are given even where they are alike, as in Chinese. The inner `...{ }`
 * only group the names.
 */
const replies: Readonly<Record<string, LogReplies>> = {
  de: {
    language: 'de',
    names: {
      ...{ steps: 'Schritte', sleep: 'Schlaf', weight: 'Gewicht', heart: 'Puls', pressure: 'Blutdruck' },
      ...{ income: 'Einnahmen', budget: 'Ausgaben' },
      ...{ run: 'Laufen', cycle: 'Radfahren', swim: 'Schwimmen', walk: 'Gehen' },
    },
    units: {
      ...{ h: ['Stunde', 'Stunden'], hours: ['Stunde', 'Stunden'] },
      ...{ mi: ['Meile', 'Meilen'], steps: ['Schritt', 'Schritte'] },
    },
    on: ' am ',
    logged: (what, sum) => `Eingetragen – ${what}.${spaced(sum)} Du findest es in Settings unter Budget & health.`,
    notLogged: 'Es wurde nichts eingetragen.',
    how: 'Was soll ich eintragen? Sag es mit der Zahl, etwa „Ich bin 5 km gelaufen, trag das ein“.',
    changed: (what) => `Geändert – ${what}.`,
    notChanged: 'Es wurde nichts geändert.',
    instead: (what) => `Was soll statt „${what}“ dort stehen?`,
    sure: (what) => `„${what}“ aus deinem Log löschen?`,
    yes: 'Ja, löschen',
    no: 'Behalten',
    kept: 'Es bleibt, nichts wurde gelöscht.',
    deleted: 'Gelöscht.',
    which: 'Welchen Eintrag meinst du?',
    are: 'Die neuesten sind:',
    none: 'Es ist noch nichts eingetragen.',
    missing: (name) => `Ich finde nichts zu „${name}“. `,
    empty: 'Es ist noch nichts eingetragen. Sag „Ich bin 5 km gelaufen, trag das ein“, und ich zähle mit.',
    // German has the span in the middle of the sentence, so an empty one would leave two spaces
    // there.
    emptyIn: (when) => `Da ist ${when} nichts eingetragen.`,
    list: (when) => `In deinem Log${spaced(when)}:`,
    more: (left) => `…und ${left} weitere in Settings unter Budget & health.`,
    // Here the span follows the verb: "Unter „Laufen“ ist heute nichts eingetragen", or without it
    // "ist nichts eingetragen".
    noneOf: (name, when) =>
      `Unter „${name}“ ist${spaced(when)} nichts eingetragen. Sag es mit der Zahl und „trag das ein“, und ich zähle mit.`,
    sum: (name, when, what) => `${name}${spaced(when)}: ${what}.`,
    and: ' und ',
    from: (entries) => `, aus ${entries} Einträgen`,
    // Begins with a small letter, as it does in Spanish, French, Italian and Portuguese: it is
    // meant to go on from something and not to open a sentence.
    most: (amount, day) => `am meisten waren es am ${day}, ${amount}`,
    average: (amount, entries) =>
      `${amount} im Durchschnitt, aus ${entries} ${entries === 1 ? 'Eintrag' : 'Einträgen'}`,
    without: (about) => `Kein Eintrag spricht von „${about}“. Alles zusammen:`,
  },
  es: {
    language: 'es',
    names: {
      ...{ steps: 'Pasos', sleep: 'Sueño', weight: 'Peso', heart: 'Pulso', pressure: 'Presión arterial' },
      ...{ income: 'Ingresos', budget: 'Gastos' },
      ...{ run: 'Correr', cycle: 'Bicicleta', swim: 'Natación', walk: 'Caminar' },
    },
    units: {
      ...{ h: ['hora', 'horas'], hours: ['hora', 'horas'] },
      ...{ mi: ['milla', 'millas'], steps: ['paso', 'pasos'] },
    },
    on: ' el ',
    logged: (what, sum) => `Anotado: ${what}.${spaced(sum)} Lo encuentras en Settings, en Budget & health.`,
    notLogged: 'No se ha anotado nada.',
    how: '¿Qué anoto? Dímelo con su número, como en «He corrido 5 km, anótalo».',
    changed: (what) => `Cambiado: ${what}.`,
    notChanged: 'No se ha cambiado nada.',
    instead: (what) => `¿Qué debe poner en lugar de «${what}»?`,
    sure: (what) => `¿Borrar «${what}» de tu registro?`,
    yes: 'Sí, borrar',
    no: 'Conservar',
    kept: 'Se queda, no se ha borrado nada.',
    deleted: 'Borrado.',
    which: '¿Qué entrada quieres decir?',
    are: 'Las últimas son:',
    none: 'Todavía no hay nada anotado.',
    missing: (name) => `No encuentro nada de «${name}». `,
    empty: 'Todavía no hay nada anotado. Di «He corrido 5 km, anótalo» y llevo la cuenta.',
    emptyIn: (when) => `No hay nada anotado ${when}.`,
    list: (when) => `En tu registro${spaced(when)}:`,
    more: (left) => `…y ${left} más en Settings, en Budget & health.`,
    noneOf: (name, when) =>
      `No hay nada anotado en «${name}»${spaced(when)}. Dímelo con su número y «anótalo», y llevo la cuenta.`,
    sum: (name, when, what) => `${name}${spaced(when)}: ${what}.`,
    and: ' y ',
    from: (entries) => `, de ${entries} entradas`,
    most: (amount, day) => `lo máximo fue ${amount}, el ${day}`,
    average: (amount, entries) => `${amount} de media, de ${entries} ${entries === 1 ? 'entrada' : 'entradas'}`,
    without: (about) => `Ninguna entrada habla de «${about}». En total:`,
  },
  fr: {
    language: 'fr',
    names: {
      ...{ steps: 'Pas', sleep: 'Sommeil', weight: 'Poids', heart: 'Pouls', pressure: 'Tension artérielle' },
      ...{ income: 'Revenus', budget: 'Dépenses' },
      ...{ run: 'Course', cycle: 'Vélo', swim: 'Natation', walk: 'Marche' },
    },
    units: {
      ...{ h: ['heure', 'heures'], hours: ['heure', 'heures'] },
      ...{ mi: ['mile', 'miles'], steps: ['pas', 'pas'] },
    },
    on: ' le ',
    logged: (what, sum) => `Noté – ${what}.${spaced(sum)} Tu le trouves dans Settings, sous Budget & health.`,
    notLogged: "Rien n'a été noté.",
    how: "Que dois-je noter ? Dis-le avec son nombre, comme « J'ai couru 5 km, note-le ».",
    changed: (what) => `Modifié – ${what}.`,
    notChanged: "Rien n'a été modifié.",
    instead: (what) => `Que mettre à la place de « ${what} » ?`,
    sure: (what) => `Effacer « ${what} » de ton journal ?`,
    yes: 'Oui, effacer',
    no: 'Garder',
    kept: "C'est gardé, rien n'a été effacé.",
    deleted: 'Effacé.',
    which: 'De quelle entrée parles-tu ?',
    are: 'Les dernières sont :',
    none: "Rien n'est encore noté.",
    missing: (name) => `Je ne trouve rien pour « ${name} ». `,
    empty: "Rien n'est encore noté. Dis « J'ai couru 5 km, note-le », et je tiens le compte.",
    emptyIn: (when) => `Rien n'est noté ${when}.`,
    // The space before the colon is French usage and belongs to the sentence, not to `when`. It
    // stays when the span is empty: "Dans ton journal :".
    list: (when) => `Dans ton journal${spaced(when)} :`,
    more: (left) => `…et ${left} de plus dans Settings, sous Budget & health.`,
    noneOf: (name, when) =>
      `Rien n'est noté sous « ${name} »${spaced(when)}. Dis-le avec son nombre et « note-le », et je tiens le compte.`,
    sum: (name, when, what) => `${name}${spaced(when)} : ${what}.`,
    and: ' et ',
    from: (entries) => `, sur ${entries} entrées`,
    most: (amount, day) => `le maximum est de ${amount}, le ${day}`,
    average: (amount, entries) => `${amount} en moyenne, sur ${entries} ${entries === 1 ? 'entrée' : 'entrées'}`,
    without: (about) => `Aucune entrée ne parle de « ${about} ». En tout :`,
  },
  it: {
    language: 'it',
    names: {
      ...{ steps: 'Passi', sleep: 'Sonno', weight: 'Peso', heart: 'Battito', pressure: 'Pressione' },
      ...{ income: 'Entrate', budget: 'Spese' },
      ...{ run: 'Corsa', cycle: 'Bicicletta', swim: 'Nuoto', walk: 'Camminata' },
    },
    units: {
      ...{ h: ['ora', 'ore'], hours: ['ora', 'ore'] },
      ...{ mi: ['miglio', 'miglia'], steps: ['passo', 'passi'] },
    },
    on: ' il ',
    logged: (what, sum) => `Annotato: ${what}.${spaced(sum)} Lo trovi in Settings, sotto Budget & health.`,
    notLogged: 'Non è stato annotato nulla.',
    how: 'Che cosa annoto? Dimmelo con il suo numero, come in «Ho corso 5 km, annotalo».',
    changed: (what) => `Cambiato: ${what}.`,
    notChanged: 'Non è stato cambiato nulla.',
    instead: (what) => `Che cosa metto al posto di «${what}»?`,
    sure: (what) => `Cancellare «${what}» dal tuo registro?`,
    yes: 'Sì, cancella',
    no: 'Tieni',
    kept: 'Resta, non è stato cancellato nulla.',
    deleted: 'Cancellato.',
    which: 'Quale voce intendi?',
    are: 'Le ultime sono:',
    none: 'Non c’è ancora nulla di annotato.',
    missing: (name) => `Non trovo nulla su «${name}». `,
    empty: 'Non c’è ancora nulla di annotato. Di’ «Ho corso 5 km, annotalo», e tengo il conto.',
    emptyIn: (when) => `Non c’è nulla di annotato ${when}.`,
    list: (when) => `Nel tuo registro${spaced(when)}:`,
    // “Altre” agrees with “voci”, the word for entries that the other Italian sentences use.
    // Another noun would change it too.
    more: (left) => `…e altre ${left} in Settings, sotto Budget & health.`,
    noneOf: (name, when) =>
      `Non c’è nulla di annotato sotto «${name}»${spaced(when)}. Dimmelo con il suo numero e «annotalo», e tengo il conto.`,
    sum: (name, when, what) => `${name}${spaced(when)}: ${what}.`,
    and: ' e ',
    from: (entries) => `, da ${entries} voci`,
    most: (amount, day) => `il massimo è ${amount}, il ${day}`,
    average: (amount, entries) => `${amount} in media, da ${entries} ${entries === 1 ? 'voce' : 'voci'}`,
    without: (about) => `Nessuna voce parla di «${about}». In tutto:`,
  },
  pt: {
    language: 'pt',
    names: {
      ...{ steps: 'Passos', sleep: 'Sono', weight: 'Peso', heart: 'Pulso', pressure: 'Pressão arterial' },
      ...{ income: 'Receitas', budget: 'Gastos' },
      ...{ run: 'Corrida', cycle: 'Bicicleta', swim: 'Natação', walk: 'Caminhada' },
    },
    units: {
      ...{ h: ['hora', 'horas'], hours: ['hora', 'horas'] },
      ...{ mi: ['milha', 'milhas'], steps: ['passo', 'passos'] },
    },
    on: ' em ',
    logged: (what, sum) => `Anotado: ${what}.${spaced(sum)} Você encontra em Settings, em Budget & health.`,
    notLogged: 'Nada foi anotado.',
    how: 'O que devo anotar? Diga com o número, como em “Corri 5 km, anota isso”.',
    changed: (what) => `Alterado: ${what}.`,
    notChanged: 'Nada foi alterado.',
    instead: (what) => `O que deve ficar no lugar de “${what}”?`,
    sure: (what) => `Apagar “${what}” do seu registro?`,
    yes: 'Sim, apagar',
    no: 'Manter',
    kept: 'Fica como está, nada foi apagado.',
    deleted: 'Apagado.',
    which: 'Qual registro você quer dizer?',
    are: 'Os últimos são:',
    none: 'Ainda não há nada anotado.',
    missing: (name) => `Não encontro nada sobre “${name}”. `,
    empty: 'Ainda não há nada anotado. Diga “Corri 5 km, anota isso”, e eu faço a conta.',
    emptyIn: (when) => `Não há nada anotado ${when}.`,
    list: (when) => `No seu registro${spaced(when)}:`,
    more: (left) => `…e mais ${left} em Settings, em Budget & health.`,
    noneOf: (name, when) =>
      `Não há nada anotado em “${name}”${spaced(when)}. Diga com o número e “anota isso”, e eu faço a conta.`,
    sum: (name, when, what) => `${name}${spaced(when)}: ${what}.`,
    and: ' e ',
    from: (entries) => `, de ${entries} registros`,
    most: (amount, day) => `o máximo foi ${amount}, em ${day}`,
    average: (amount, entries) => `${amount} em média, de ${entries} ${entries === 1 ? 'registro' : 'registros'}`,
    without: (about) => `Nenhum registro fala de “${about}”. No total:`,
  },
  zh: {
    language: 'zh',
    names: {
      ...{ steps: '步数', sleep: '睡眠', weight: '体重', heart: '心率', pressure: '血压' },
      ...{ income: '收入', budget: '支出' },
      ...{ run: '跑步', cycle: '骑行', swim: '游泳', walk: '步行' },
    },
    units: {
      ...{ h: ['小时', '小时'], hours: ['小时', '小时'] },
      ...{ mi: ['英里', '英里'], steps: ['步', '步'] },
    },
    on: '，',
    // The sum is put in without `spaced`, as no space stands between Chinese sentences.
    logged: (what, sum) => `已记录：${what}。${sum}可以在 Settings 的 Budget & health 中查看。`,
    notLogged: '没有记录任何内容。',
    how: '要记录什么？请说出数字，例如“今天跑了5公里，记录一下”。',
    changed: (what) => `已更改：${what}。`,
    notChanged: '没有更改任何内容。',
    instead: (what) => `“${what}”应该改成什么？`,
    sure: (what) => `要从记录中删除“${what}”吗？`,
    yes: '是的，删除',
    no: '保留',
    kept: '已保留，没有删除任何内容。',
    deleted: '已删除。',
    which: '你指的是哪一条？',
    are: '最近的有：',
    none: '还没有任何记录。',
    missing: (name) => `没有找到“${name}”。`,
    empty: '还没有任何记录。说“今天跑了5公里，记录一下”，我就会帮你统计。',
    emptyIn: (when) => `${when}没有记录。`,
    // The span is in the middle and needs no space: “本周” gives “你本周的记录：”, and an empty one
    // “你的记录：”.
    list: (when) => `你${when}的记录：`,
    more: (left) => `…还有 ${left} 条，在 Settings 的 Budget & health 中。`,
    noneOf: (name, when) => `${when}没有“${name}”的记录。说出数字和“记录一下”，我就会帮你统计。`,
    // The span comes before the name, the other way round than in the other languages: “本周跑步：…”.
    // That is why both are passed separately instead of as one heading.
    sum: (name, when, what) => `${when}${name}：${what}。`,
    and: '、',
    from: (entries) => `，共 ${entries} 条`,
    most: (amount, day) => `最多的是 ${day}，${amount}`,
    average: (amount, entries) => `平均 ${amount}，共 ${entries} 条`,
    without: (about) => `没有提到“${about}”的记录。全部合计：`,
  },
}

/** In the language of what the user has said. */
export function logRepliesTo(said: string): LogReplies {
  // A language without an entry gives undefined here, though the type of `replies` doesn't say so.
  // The fallback has to stay, and it is also how English itself is reached, which has no key
  // above.
  return replies[tongueOf(said)] ?? english
}
