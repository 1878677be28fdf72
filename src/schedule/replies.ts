/*
 * Words the chat lines for reminders that are due or missed, in the language of the reminder or
 * its chat. `wordsFor` picks one set of phrases and hands back `said` with it; the line builders
 * give that same `said` to `momentOf`, so the time and the phrase around it follow one source. A
 * language without a set of its own gets the English one.
 */
import type { Chat } from '#core/records'
import { momentOf } from '#core/when'
import { tellingOf, tongueOf } from '#rules/language/languages'

/** What a reminder says when it comes. */
interface Replies {
  reminder: string
  due: (when: string) => string
  /**
   * `text` is what was missed, while `short` goes into the sentence that the user can say to have
   * it again, so both are needed even where they are equal.
   */
  missed: (text: string, when: string, short: string) => string
  /** It is due in another chat than the open one. */
  waits: (text: string, chat: string, others: number) => string
  open: string
  close: string
}

/**
 * Stands apart from the table below because it is also the fallback: each set must fill all of
 * `Replies`, so no phrase is ever lacking.
 */
const english: Replies = {
  reminder: 'Reminder',
  due: (when) => `due ${when}`,
  missed: (text, when, short) =>
    `You missed a reminder: ${text}. It was due ${when}, while Vexora was closed. If you still want it, say “Remind me tomorrow at 9: ${short}”.`,
  // With 2 others this ends in “(and 2 more)”; with 0 the brackets are left out altogether.
  waits: (text, chat, others) => `${text} — it waits in “${chat}”${others ? ` (and ${others} more)` : ''}.`,
  open: 'Open',
  close: 'Close',
}

/**
 * The keys have to be what `tongueOf` answers. English has no entry here and is reached through
 * the fallback in `wordsFor`.
 */
const replies: Readonly<Record<string, Replies>> = {
  de: {
    reminder: 'Erinnerung',
    due: (when) => `fällig ${when}`,
    missed: (text, when, short) =>
      `Eine Erinnerung ist verpasst: ${text}. Sie war ${when} fällig, als Vexora zu war. Wenn du sie noch willst, sag „Erinnere mich morgen um 9: ${short}“.`,
    waits: (text, chat, others) => `${text} – wartet in „${chat}“${others ? ` (und ${others} weitere)` : ''}.`,
    open: 'Öffnen',
    close: 'Schließen',
  },
  es: {
    reminder: 'Recordatorio',
    due: (when) => `era ${when}`,
    missed: (text, when, short) =>
      `Se te pasó un recordatorio: ${text}. Era ${when}, con Vexora cerrada. Si aún lo quieres, di «Recuérdame mañana a las 9: ${short}».`,
    waits: (text, chat, others) => `${text} — te espera en «${chat}»${others ? ` (y ${others} más)` : ''}.`,
    open: 'Abrir',
    close: 'Cerrar',
  },
  fr: {
    reminder: 'Rappel',
    due: (when) => `prévu ${when}`,
    missed: (text, when, short) =>
      `Tu as manqué un rappel : ${text}. Il était prévu ${when}, alors que Vexora était fermé. Si tu le veux encore, dis « Rappelle-moi demain à 9 h : ${short} ».`,
    waits: (text, chat, others) => `${text} — t’attend dans « ${chat} »${others ? ` (et ${others} de plus)` : ''}.`,
    open: 'Ouvrir',
    close: 'Fermer',
  },
  it: {
    reminder: 'Promemoria',
    due: (when) => `era ${when}`,
    missed: (text, when, short) =>
      `Hai perso un promemoria: ${text}. Era ${when}, con Vexora chiusa. Se lo vuoi ancora, di’ «Ricordami domani alle 9: ${short}».`,
    waits: (text, chat, others) => `${text} — ti aspetta in «${chat}»${others ? ` (e altri ${others})` : ''}.`,
    open: 'Apri',
    close: 'Chiudi',
  },
  pt: {
    reminder: 'Lembrete',
    due: (when) => `era ${when}`,
    missed: (text, when, short) =>
      `Você perdeu um lembrete: ${text}. Era ${when}, com o Vexora fechado. Se ainda quiser, diga “Me lembre amanhã às 9: ${short}”.`,
    waits: (text, chat, others) => `${text} — espera em “${chat}”${others ? ` (e mais ${others})` : ''}.`,
    open: 'Abrir',
    close: 'Fechar',
  },
  zh: {
    reminder: '提醒',
    due: (when) => `原定${when}`,
    missed: (text, when, short) =>
      `你错过了一个提醒：${text}。原定${when}，当时 Vexora 已关闭。如果还需要，请说“明天9点提醒我：${short}”。`,
    waits: (text, chat, others) => `${text}——在“${chat}”中等你${others ? `（另有 ${others} 个）` : ''}。`,
    open: '打开',
    close: '关闭',
  },
}

/** In the language of the reminder, or else of its chat. */
export function wordsFor(text: string, chat: Chat | undefined): { words: Replies; said: string } {
  // Without a chat there are no messages to go by, and the text alone has to decide.
  const said = tellingOf(text, chat?.messages ?? [])
  return { words: replies[tongueOf(said)] ?? english, said }
}

/** `due` is given where it comes late: whoever comes back then wants to know when it was. */
export function reminderLine(text: string, chat: Chat, due?: number): string {
  const { words, said } = wordsFor(text, chat)
  // A `due` of 0 counts as none, like a missing one: the line then ends after the text, without
  // brackets.
  return `⏰ ${words.reminder}: ${text}${due ? ` (${words.due(momentOf(due, said))})` : ''}`
}

export function missedLine(text: string, short: string, chat: Chat, due: number): string {
  const { words, said } = wordsFor(text, chat)
  // Here the time is no option, since each of the `missed` phrases has it in the middle of a
  // sentence.
  return `⏰ ${words.missed(text, momentOf(due, said), short)}`
}
