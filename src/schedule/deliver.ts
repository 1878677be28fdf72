import { markChatNew76 } from '#chats/lists/unseen'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { readyToSay } from '#core/says'
import { repaint } from '#core/shows'
import { save, stored } from '#core/storage'
import { momentOf } from '#core/when'
import { wholeChat } from '#core/whole-chats'
import { pickFormat149 } from '#memory/facts/whether-to-tell'
import { tellingOf } from '#rules/language/languages'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { DEFAULT_ZONE } from '#rules/time/calendar'
import { isOnce, nextFire, ruleAfter } from '#rules/time/schedule'
import { markReceipt } from '#rules/time/schedule-commit'
import { schedulerDeliveredPost20, schedulerWorkerBase20 } from '#schedule/ask-relay'
import { schedulerBgNote74 } from '#schedule/background-note'
import { chatTitle102, quoted102, recordBg102 } from '#schedule/is-posted'
import { gates } from '#schedule/may-be-told'
import { type Delivery, postDelivery149 } from '#schedule/post-into-chat'
import { type Reminder, reminderNamed, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { startRoutine } from '#schedule/routine-turn'
import { scheduleSays } from '#schedule/says'
import { pendingAckAdd20 } from '#schedule/seen-reminders'
import { type Firing, isNewsElsewhere, messageIdOf, note, noteRun, sayReminder } from '#schedule/what-is-due'

/**
 * Tells one firing in the open chat, unless a gate stops it. It counts as told once the message is stored, and only then
 * does the relay hear of it: whatever ends the page in between, it's told once.
 */
export async function deliver(firing: Firing, open: Chat): Promise<void> {
  const isTurn = firing.kind === 'task' && firing.entry !== null && !firing.result
  // A routine is at work in its own chat, so that its answer is there when somebody comes.
  const chat = (isTurn && firing.chatId && (await wholeChat(firing.chatId))) || open
  for (const gate of gates) {
    const verdict = await gate.stops(firing, chat)
    if (verdict === 'waits') return
    if (verdict === 'over') return report(firing, firing.firedAt)
  }
  const tell = Object.hasOwn(kinds, firing.kind) ? kinds[firing.kind]! : remind
  if (!(await tell(firing, chat))) return
  // Another chat may have been opened meanwhile. An answer says itself that it has come.
  if (!isTurn) markChatNew76(chat.id, 'success')
  await stored(chat)
  note(firing, { postedFiredAt20: firing.firedAt })
  pendingAckAdd20(chat, firing.id)
  save(chat)
  await report(firing)
}

/**
 * This time is over. What repeats goes on, a promise stays open, and everything else is closed. What isn't told any more came at its hour, and not now:
 * "done" in the evening is said of the pill that has just come, and not of that of the morning.
 */
async function report(firing: Firing, toldAt: number = Date.now()): Promise<void> {
  const { id, firedAt, kind } = firing
  const entry = reminderNamed(firing.entry?.localId)
  if (entry) {
    const rule = ruleAfter(entry.rule ?? null, Math.max(Date.now(), firedAt), entry.tz ?? DEFAULT_ZONE)
    const told = { ...entry, rule }
    schedulerMirrorUpdate20(entry.localId, { rule, ...nextOf(told, firedAt), ...toldFields(told, kind, toldAt) })
  }
  repaint()
  // What isn't confirmed stays due there, and is reported again.
  if (!entry || entry.workerId) await schedulerDeliveredPost20(schedulerWorkerBase20(), id, firedAt)
}

function toldFields(entry: Reminder, kind: string, toldAt: number): Partial<Reminder> {
  if (kind === 'commitment' || entry.kind === 'commitment') return { nudged: true, nudgedAt: toldAt }
  return { delivered: isOnce(entry.rule), deliveredAt: toldAt }
}

function nextOf({ rule, tz = DEFAULT_ZONE, nextTs }: Reminder, firedAt: number): Partial<Reminder> {
  // The relay may have told the next time already.
  if (nextTs && nextTs > Date.now() && nextTs > firedAt) return {}
  const next = () => nextFire(rule, Math.max(Date.now(), firedAt), tz)
  return { nextTs: isOnce(rule) ? null : guard('Reckoning the next time', next, null) }
}

/** Puts it into the chat, or begins what it stands for. False when it has to wait. */
type Tell = (firing: Firing, chat: Chat) => Promise<boolean>

/** What isn't named here is a reminder. */
const kinds: Record<string, Tell> = {
  task: (firing, chat) => (firing.result?.trim() ? showResult(firing, chat) : runHere(firing, chat)),
  watch: showNews,
  // The server sends it, and says what has come of it.
  publish: async (firing, chat) => Boolean(firing.result?.trim()) && showResult(firing, chat),
  podcast117: renderEpisode,
}

/** Whoever comes back later wants to know when it was due. */
const lateMs = 10 * 60_000

async function remind(firing: Firing, chat: Chat): Promise<boolean> {
  const text = firing.text || 'something you asked about.'
  const wasSaid = !isNewsElsewhere(firing)
  const isLate = Date.now() - firing.firedAt > lateMs
  const telling = tellingOf(text, chat.messages)
  await readyToSay(telling)
  const line = scheduleSays(telling)('isDue', { text, when: isLate && momentOf(firing.firedAt, telling) })
  const body = line + (await noteOf(firing))
  if (!(await post(firing, chat, { title: 'Reminder', body }))) return false
  recordBg102('reminder', `Reminder: ${quoted102(text)}`, chat.id)
  noteRun(firing, 'delivered', firing.text)
  decide(firing, 'requested')
  if (!wasSaid) sayReminder({ ...firing, text })
  return true
}

async function showResult(firing: Firing, chat: Chat): Promise<boolean> {
  const result = firing.result!.trim()
  const format = pickFormat149({ kind: 'job-result', body: result })
  const title = cut(firing.text || 'Result', 80)
  const told: Delivery = { title, body: result + (await noteOf(firing)), format, quotes: true, asked: firing.text }
  if (!(await post(firing, chat, told))) return false
  recordBg102('routine', `Ran ${quoted102(firing.text)} — the answer is in "${chatTitle102(chat)}"`, chat.id)
  noteRun(firing, 'ran', firing.text)
  decide(firing, 'ready_for_decision')
  return true
}

/** A turn of its own, for routines of this device. What another one has made is only told here. */
async function runHere(firing: Firing, chat: Chat): Promise<boolean> {
  if (!firing.entry) return remind(firing, chat)
  const held = startRoutine(firing.text.trim(), chat, firing.id, messageIdOf(firing))
  if (held) {
    noteRun(firing, 'deferred', `held back — ${held}`)
    return false
  }
  const place = `the reply will land in "${chatTitle102(chat)}"`
  recordBg102('routine', `Started ${quoted102(firing.text)} in the background — ${place}`, chat.id)
  noteRun(firing, 'ran', firing.text)
  decide(firing, 'ready_for_decision')
  return true
}

/** A watched page says what strangers have written, so it's shown on a card, which no model reads. */
async function showNews(firing: Firing, chat: Chat): Promise<boolean> {
  // The server has looked, or is still to look.
  const news = firing.result?.trim()
  if (!news) return false
  const [title = '', ...lines] = news.split('\n')
  const { pageUrl, watch } = firing.entry?.extra ?? {}
  const link = textOf(pageUrl)
  // Its own words may be quoted on the card alone.
  const detail = recordOf(watch).kind === 'text' ? title : news.replaceAll('\n', '. ')
  const body = `${lines.join('\n')}${await noteOf(firing)}`
  if (!(await post(firing, chat, { title, body, format: 'widget', ...(link && { link }) }))) return false
  recordBg102('routine', title, chat.id)
  noteRun(firing, 'delivered', title, link)
  decide(firing, 'changed')
  void guard(
    'Running what follows a change',
    async () => late.runHooks147?.('watch.changed', chat.id, link, detail),
    undefined,
  )
  return true
}

async function renderEpisode(firing: Firing, chat: Chat): Promise<boolean> {
  const { entry } = firing
  const render = async () => (await import('#voice/podcast/speak-episode')).podcastRenderNext117(entry?.extra?.seriesId)
  const made = await guard('Rendering an episode', render, null)
  const outcome = made?.ok ? 'rendered' : made?.error ? 'error' : 'none'
  const title = (made?.ok ? made.title : made?.error) ?? ''
  const last = entry?.podcastLast147
  const isKnown = outcome === 'none' || (outcome === 'error' && last?.outcome === 'error' && last.title === title)
  await readyToSay(chat)
  const says = scheduleSays(chat)
  const body = made?.ok
    ? says('episode.ready', { title: title || says('episode.untitled') })
    : says('episode.failed', { why: title })
  const heading = made?.ok ? 'Podcast ready' : 'Podcast'
  if (!isKnown && !(await post(firing, chat, { title: heading, body: body + (await noteOf(firing)) }))) return false
  if (entry) schedulerMirrorUpdate20(entry.localId, { podcastLast147: { outcome, title, at: Date.now() } })
  if (!isKnown) decide(firing, 'changed')
  return true
}

async function post(firing: Firing, chat: Chat, delivery: Delivery): Promise<Message | null> {
  const id = messageIdOf(firing)
  const message = await postDelivery149(chat, delivery, id)
  const entry = message && reminderNamed(firing.entry?.localId)
  if (entry) {
    markReceipt(entry, firing.firedAt, id, Date.now())
    const { receipts = [] } = entry.delivery ?? {}
    const older = receipts.splice(0, Math.max(0, receipts.length - mostReceipts))
    const delivery = { ...entry.delivery, ...(older.length > 0 && { pruned: true }) }
    schedulerMirrorUpdate20(entry.localId, { delivery })
  }
  return message
}

/** What comes every half hour would fill the device otherwise. */
const mostReceipts = 20

const noteOf = ({ entry }: Firing) => guard('Looking whether a service may be used', () => schedulerBgNote74(entry), '')

function decide({ entry }: Firing, reason: string): void {
  if (entry) schedulerMirrorUpdate20(entry.localId, { decision149: 'send', decisionReason149: reason })
}
