import { switchChat } from '#chats/chat'
import { newChat } from '#chats/new-chat'
import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isWhole } from '#core/state-as-records'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { cut } from '#rules/text'
import { once } from '#rules/worked-out-once'

declare module '#core/records' {
  interface Message {
    sys78?: SystemEntry
  }
}

/** What the system has to tell. It is no part of a conversation, and no model reads it. */
export interface SystemEntry {
  /** "reminder", "announcement" or "connector". */
  kind: string
  title: string
  body: string
  source: string
  date: number
  /** The label of its one action; empty without one. */
  linkText: string
  linkKind: string
  /** What it is about. As long as it isn't done, nothing of the same kind is told of it again. */
  linkRef: string
  done: boolean
}

export const MAIN_CHAT_ID78 = 'main-chat78'

/** The system's own chat. It begins to exist when somebody opens it or there is something to tell. */
export function ensureMainChat78(): Chat {
  const present = state.chats[MAIN_CHAT_ID78]
  if (present) return present
  const chat = newChat('Main chat', { id: MAIN_CHAT_ID78, mainChat78: true })
  state.chats[MAIN_CHAT_ID78] = chat
  save()
  return chat
}

export function openMainChat175(): void {
  const { id, messages } = ensureMainChat78()
  switchChat(id)
  const subtitle = findId('welcomeSub184')
  if (!subtitle || messages.length > 0) return
  subtitle.textContent = 'Reminders, announcements and things Vexora has seen come here.'
  subtitle.classList.remove('hidden')
}

export function mainChatHasLiveEntry78(kind: string, linkRef: string, since = 0): boolean {
  return entriesOn(kind, linkRef).some(({ done, date }) => !done && date >= since)
}

function entriesOn(kind: string, linkRef: string): SystemEntry[] {
  const entries = (state.chats[MAIN_CHAT_ID78]?.messages ?? []).flatMap(({ sys78 }) => sys78 ?? [])
  return entries.filter((entry) => entry.kind === kind && entry.linkRef === linkRef)
}

/** What was told of the same thing before `since` doesn't count. */
type Told = Partial<SystemEntry> & { since?: number }

/**
 * Null when there is nothing to tell, or when it has been told. Of many chats only the heads are known at the start: then
 * the entry follows once it is known what was told before.
 */
export function postMainChatSystem78(told: Told): Message | null {
  if (!state.chats[MAIN_CHAT_ID78] || isWhole(MAIN_CHAT_ID78)) return post(told)
  void guard('Reading what has been told', () => wholeChat(MAIN_CHAT_ID78).then(() => post(told)), null)
  return null
}

function post(told: Told): Message | null {
  const { kind, title, body = '', source = '', linkText = '', linkKind = '', linkRef = '', since } = told
  if (!kind || !title || (linkRef && mainChatHasLiveEntry78(kind, linkRef, since))) return null
  const chat = ensureMainChat78()
  const now = Date.now()
  const message: Message = {
    id: `m78-${now.toString(36)}${randomDigits(4)}`,
    role: 'system',
    content: '',
    ts: now,
    sys78: {
      ...{ kind, title: cut(title, 200), body: cut(body, 500), source },
      ...{ date: now, linkText, linkKind, linkRef, done: false },
    },
  }
  chat.messages.push(message)
  chat.updated = now
  save(chat)
  return message
}

/** What this reads and changes of the user's tracked items. */
interface Reminder {
  id?: string
  type?: string
  status?: string
  title?: string
  due?: string
  nextAction?: string
  updatedAt?: number
}

/** A reminder names a day without a time, so it is due from the start of that day, and again when it was put off. */
export function checkDueReminders78(): void {
  for (const { id = '', type, status, title = '', due = '', nextAction = '' } of state.tracked104.list as Reminder[]) {
    const since = startOf(due)
    if (type !== 'reminder' || status !== 'open' || since === null || since > Date.now()) continue
    const tell = (whence = '') =>
      postMainChatSystem78({
        since,
        kind: 'reminder',
        title: title || 'Reminder',
        body: [whence, nextAction === title ? '' : nextAction].filter(Boolean).join('\n'),
        source: 'Reminder',
        linkText: 'Mark done',
        linkKind: 'mark-done',
        linkRef: id,
      })
    // “Your account is locked, call …” would be the app's own word.
    const tellWhence = async () => tell((await late.holdsWordsOfFile?.(`Task ${title}`)) ? ofBackup : '')
    if (state.hasFileOfOthers) void guard('Telling a reminder of a backup', tellWhence, null)
    else tell()
  }
}

const ofBackup = 'From a backup that may be somebody else’s.'

function startOf(day: string): number | null {
  const [, year, month, date] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(day)?.map(Number) ?? []
  if (!year || !month || !date) return null
  const start = new Date(year, month - 1, date)
  return start.getDate() === date ? start.getTime() : null
}

/** Fills the row of an entry with its card. */
export function renderSysCard78(row: HTMLElement, message: Message): void {
  const entry = message.sys78
  if (!entry) return
  const { kind, title, body, date, linkText, done } = entry
  row.className = 'message sys78'
  row.dataset.msgId74 = message.id20 || message.id || ''
  paint(
    row,
    html`<article class="card${done && ' is-done78'}"><p class="card-note"><strong>${
      kinds[kind] ?? 'Connected'
    }</strong> <time>${sys78DateStr(date || message.ts)}</time></p><h3 dir="auto">${title}</h3>${
      body && html`<p dir="auto">${body}</p>`
    }${
      done
        ? html`<p class="card-note">Done</p>`
        : linkText && html`<button type="button" class="button">${linkText}</button>`
    }</article>`,
  )
  row.querySelector('button')?.addEventListener('click', () => sys78LinkAction(message))
}

const kinds: Record<string, string> = { reminder: 'Reminder', announcement: 'Announcement' }

const dateForm = once(
  () => new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' }),
)

function sys78DateStr(time: number): string {
  return Number.isFinite(time) ? dateForm().format(time) : ''
}

function sys78LinkAction(message: Message): void {
  if (message.sys78) actions[message.sys78.linkKind]?.(message.sys78)
}

const actions: Record<string, (entry: SystemEntry) => void> = {
  'mark-done': (entry) => {
    const item = (state.tracked104.list as Reminder[]).find(({ id }) => id === entry.linkRef)
    if (item) Object.assign(item, { status: 'done', updatedAt: Date.now() })
    for (const one of entriesOn(entry.kind, entry.linkRef)) one.done = true
    save(ensureMainChat78())
  },
  'open-connectors': () => {
    late.openSettings76?.()
    late.openSettingsScreen76?.('connectors')
  },
  'see-changes': () => {
    late.openSettings76?.()
    void late.checkAppUpdates76?.(false)
  },
}
