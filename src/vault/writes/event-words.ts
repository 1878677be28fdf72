/*
 * Gives the sentences said about calendar events in the language of an order, and writes event
 * times for the same listener. `eventWordsTo` works out one telling from the order and the chat's
 * messages, picks the table for its tongue and adds the listener made from that telling. What it
 * returns can go straight into `eventTime`, which reads zone, locale and current time from its
 * `listener`. Sentence and date therefore agree in language as long as both come from the same
 * words object. The tables are constants that neither function changes.
 */
import { listener } from '#core/when'
import { tellingOf, tongueOf } from '#rules/language/languages'
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import type { Listener } from '#rules/time/when-words'

/** What is said of events in a calendar. */
const english = {
  // `name` goes into the sentence as it is given, and the quotation marks belong to each
  // language's own sentence, so a caller must not add any.
  none: (name: string) => `I found no event called “${name}” in your calendar.`,
  which: (name: string) => `Which one do you mean by “${name}”?`,
  all: 'All of them, each time',
  neither: 'None of these',
  onlyThisDay: 'Only this day is changed. The others stay.',
  onlyOnce: 'Only this once. Let it be repeated in the calendar itself.',
  wholeSeries: 'It is repeated, and this holds for all its days.',
  /** Whoever gets a mail because of it. */
  invites: (who: string) => `Invited by mail: ${who}`,
  tells: (who: string) => `Hears of it by mail: ${who}`,
  noAddress: (name: string) => `I have no address for ${name} — what is it?`,
  added: (name: string, when: string) => `Done — “${name}” is in your calendar: ${when}.`,
  // The sentence puts "on" before `when`, so it needs a text that begins with the day. The hour
  // alone, which `eventTime` gives for a second time on the same day, would not read well here.
  moved: (name: string, when: string) => `Done — “${name}” is now on ${when}.`,
  changed: (name: string) => `Done — “${name}” is changed.`,
  deleted: (name: string, when: string) => `Done — “${name}” (${when}) is deleted.`,
}

/**
 * The shape is taken from the English table. A sentence added there must be added to every other
 * language before the file type-checks again, and the parameters in those tables get their types
 * from here too.
 */
type Sentences = typeof english
/**
 * The sentences together with the listener they are meant for, so that one object is enough both
 * for speaking and for `eventTime`.
 */
export interface EventWords extends Sentences {
  listener: Listener
}

/**
 * The keys are the codes that `tongueOf` is expected to give. The type says that any string finds
 * a table, which is not so: a code without an entry gives undefined, and the lookup in
 * `eventWordsTo` has to catch that.
 */
const others: Readonly<Record<string, Sentences>> = {
  de: {
    none: (name) => `Ich finde in deinem Kalender keinen Termin namens „${name}“.`,
    which: (name) => `Welchen Termin meinst du mit „${name}“?`,
    all: 'Alle, jedes Mal',
    neither: 'Keinen davon',
    onlyThisDay: 'Nur dieser Tag wird geändert. Die anderen bleiben.',
    onlyOnce: 'Nur dieses eine Mal. Wiederholen lässt er sich im Kalender selbst.',
    wholeSeries: 'Der Termin wiederholt sich, und das gilt für alle Tage.',
    invites: (who) => `Wird per Mail eingeladen: ${who}`,
    tells: (who) => `Erfährt es per Mail: ${who}`,
    noAddress: (name) => `Ich habe keine Adresse von ${name}. Wie lautet sie?`,
    added: (name, when) => `Erledigt: „${name}“ steht in deinem Kalender, ${when}.`,
    moved: (name, when) => `Erledigt: „${name}“ ist jetzt am ${when}.`,
    changed: (name) => `Erledigt: „${name}“ ist geändert.`,
    deleted: (name, when) => `Erledigt: „${name}“ (${when}) ist gelöscht.`,
  },
  es: {
    none: (name) => `No encuentro ninguna cita llamada «${name}» en tu calendario.`,
    which: (name) => `¿A cuál te refieres con «${name}»?`,
    all: 'Todas, cada vez',
    neither: 'Ninguna de estas',
    onlyThisDay: 'Solo cambia este día. Los demás siguen igual.',
    onlyOnce: 'Solo esta vez. Para que se repita, ajústalo en el calendario.',
    wholeSeries: 'Se repite, y esto vale para todos sus días.',
    invites: (who) => `Recibe una invitación por correo: ${who}`,
    tells: (who) => `Se entera por correo: ${who}`,
    noAddress: (name) => `No tengo la dirección de ${name}. ¿Cuál es?`,
    added: (name, when) => `Hecho: «${name}» está en tu calendario, ${when}.`,
    moved: (name, when) => `Hecho: «${name}» es ahora el ${when}.`,
    changed: (name) => `Hecho: «${name}» ha cambiado.`,
    // "borrada" agrees with "cita", the word used for an event in this language, and not with the
    // name that is filled in. Another word for event would mean going through the endings of the
    // other sentences as well.
    deleted: (name, when) => `Hecho: «${name}» (${when}) está borrada.`,
  },
  fr: {
    none: (name) => `Je ne trouve aucun rendez-vous nommé « ${name} » dans ton agenda.`,
    which: (name) => `Lequel veux-tu dire par « ${name} » ?`,
    all: 'Tous, chaque fois',
    neither: 'Aucun de ceux-là',
    onlyThisDay: 'Seul ce jour change. Les autres restent.',
    onlyOnce: 'Cette fois seulement. Pour le répéter, règle-le dans l’agenda.',
    wholeSeries: 'Il se répète, et cela vaut pour tous ses jours.',
    invites: (who) => `Invitation par e-mail à : ${who}`,
    tells: (who) => `Prévenu par e-mail : ${who}`,
    noAddress: (name) => `Je n'ai pas l'adresse de ${name}. Quelle est-elle ?`,
    added: (name, when) => `C'est fait : « ${name} » est dans ton agenda, ${when}.`,
    moved: (name, when) => `C'est fait : « ${name} » est maintenant le ${when}.`,
    changed: (name) => `C'est fait : « ${name} » est modifié.`,
    deleted: (name, when) => `C'est fait : « ${name} » (${when}) est supprimé.`,
  },
  it: {
    none: (name) => `Non trovo nessun impegno chiamato «${name}» nel tuo calendario.`,
    which: (name) => `Quale intendi con «${name}»?`,
    all: 'Tutti, ogni volta',
    neither: 'Nessuno di questi',
    onlyThisDay: 'Cambia solo questo giorno. Gli altri restano.',
    onlyOnce: 'Solo questa volta. Per ripeterlo, impostalo nel calendario.',
    wholeSeries: 'Si ripete, e questo vale per tutti i suoi giorni.',
    invites: (who) => `Riceve un invito per e-mail: ${who}`,
    tells: (who) => `Lo saprà per e-mail: ${who}`,
    noAddress: (name) => `Non ho l’indirizzo di ${name}. Qual è?`,
    added: (name, when) => `Fatto: «${name}» è nel tuo calendario, ${when}.`,
    moved: (name, when) => `Fatto: «${name}» ora è ${when}.`,
    changed: (name) => `Fatto: «${name}» è cambiato.`,
    deleted: (name, when) => `Fatto: «${name}» (${when}) è cancellato.`,
  },
  pt: {
    none: (name) => `Não encontro nenhum compromisso chamado “${name}” na sua agenda.`,
    which: (name) => `Qual deles você quer dizer com “${name}”?`,
    all: 'Todos, todas as vezes',
    neither: 'Nenhum destes',
    onlyThisDay: 'Só este dia muda. Os outros ficam.',
    onlyOnce: 'Só desta vez. Para repetir, ajuste na própria agenda.',
    wholeSeries: 'Ele se repete, e isto vale para todos os dias.',
    invites: (who) => `Recebe um convite por e-mail: ${who}`,
    tells: (who) => `Fica sabendo por e-mail: ${who}`,
    noAddress: (name) => `Não tenho o endereço de ${name}. Qual é?`,
    added: (name, when) => `Feito: “${name}” está na sua agenda, ${when}.`,
    moved: (name, when) => `Feito: “${name}” agora é ${when}.`,
    changed: (name) => `Feito: “${name}” foi alterado.`,
    deleted: (name, when) => `Feito: “${name}” (${when}) foi apagado.`,
  },
  zh: {
    none: (name) => `在你的日历里找不到名为“${name}”的日程。`,
    which: (name) => `你说的“${name}”是哪一个？`,
    all: '全部，每一次',
    neither: '都不是',
    onlyThisDay: '只改这一天，其他日子不变。',
    onlyOnce: '只添加这一次。要重复，请在日历中设置。',
    wholeSeries: '这是重复日程，改动对所有日子生效。',
    invites: (who) => `将通过邮件邀请：${who}`,
    tells: (who) => `将通过邮件得知：${who}`,
    noAddress: (name) => `我没有${name}的地址，是什么？`,
    added: (name, when) => `好了，“${name}”已加入日历：${when}。`,
    moved: (name, when) => `好了，“${name}”现在是${when}。`,
    changed: (name) => `好了，“${name}”已更改。`,
    deleted: (name, when) => `好了，“${name}”（${when}）已删除。`,
  },
}

/** In the language of the order, or else of the chat. */
export function eventWordsTo(said: string, messages: Parameters<typeof tellingOf>[1]): EventWords {
  // Worked out once and used twice below, for the table and for the listener. Two separate
  // tellings could pair German sentences with an English date.
  const telling = tellingOf(said, messages)
  // A tongue without a table falls back to English, while the listener still follows the telling.
  // The spread makes a new object each time, so adding `listener` leaves the shared table as it
  // was.
  return { ...(others[tongueOf(telling)] ?? english), listener: listener(telling) }
}

/**
 * Used both to write the day and to decide whether two times share a day, so a change here alters
 * that comparison too.
 */
const dayForm = { weekday: 'short', day: 'numeric', month: 'short' } as const
const hourForm = { hour: 'numeric', minute: '2-digit' } as const

/** "Fri 1 Jan, 10:00", and of a second time on the same day the hour alone. */
export function eventTime(time: string, { listener }: Pick<EventWords, 'listener'>, before = ''): string {
  const { zone: timeZone, locale, now } = listener
  // Turns a text into milliseconds. A text with its own offset is already a fixed moment and is
  // parsed directly. A wall time without one is placed in the listener's zone, because
  // `Date.parse` would read it in the zone of the machine that runs this.
  const instantOf = (text: string) => {
    const wall = wallTimeOf(text)
    // The first sixteen characters hold the date and the time to the minute, so an offset can only
    // come after them: "2025-03-01T10:00+02:00" leaves "+02:00", and "2025-03-01T10:00:00Z" leaves
    // ":00Z". Both count as moments.
    const isMoment = /(?:Z|[+-]\d\d:?\d\d)$/.test(text.slice(16))
    return isMoment || !wall ? Date.parse(text) : instantIn(wall, timeZone)
  }
  const at = instantOf(time)
  // A text that is no time is handed back unchanged. Without this the formatter below would throw
  // a RangeError on NaN.
  if (Number.isNaN(at)) return time
  // A bare date such as "2025-03-01" has ten characters, so anything longer carries an hour. The
  // empty default of `before` counts as having none.
  const [hasHour, hadHour] = [time, before].map((text) => text.length > 10)
  // `timeZone` comes after the form, so days and years are also counted in the listener's zone.
  // Late in the evening that can be another day than in UTC.
  const dayOf = (instant: number, form: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(locale, { ...form, timeZone }).format(instant)
  const yearOf = (instant: number) => dayOf(instant, { year: 'numeric' })
  // The year is told only if the event is more than 182 days away and also in another year. Seen
  // from 15 March 2025, 2 January 2026 is 293 days off and gets its year. Seen from 1 December
  // 2025, 10 January 2026 is 40 days off and does not.
  const isFar = Math.abs(at - now) > 182 * 86_400_000 && yearOf(at) !== yearOf(now)
  // Both texts need an hour. That keeps `before` from being parsed when it is empty, and it means
  // the day is left out only where an hour remains to be shown.
  const isSameDay = hasHour && hadHour && dayOf(at, dayForm) === dayOf(instantOf(before), dayForm)
  // Spreading false adds nothing, so each part joins only if its condition holds. For "10:00" and
  // then "11:30" on one day, the second call is left with `hourForm` alone.
  return dayOf(at, {
    ...(!isSameDay && dayForm),
    ...(isFar && !isSameDay && { year: 'numeric' }),
    ...(hasHour && hourForm),
  })
}
