import { logChatEvent20 } from '#chats/event-log'
import { VexoraActivity102 } from '#core/done-by-itself'
import { state } from '#core/state'
import { listOf } from '#rules/record'
import { cut } from '#rules/text'
import { changePermissions, permsLoad6 } from '#tools/permission-store'

interface PendingAsk {
  service: string
  title: string
  detail: string
  scopeKey: string
  key: string
  at: number
}

interface Denial {
  service: string
  note: string
  at: number
}

declare module '#tools/permission-store' {
  interface PermissionStore {
    /** Questions that stand on a screen, newest first. One whose page was closed stays. */
    pending132?: PendingAsk[]
    /** What the user wanted instead, newest first. */
    denials131?: Denial[]
  }
}

const mostPending = 20
const mostDenials = 5
const longestNote = 500

/** Puts on record that the user was asked, or what came of it: for the feed of activity and the log of the chat. */
export function permPendingNote132(
  service: string,
  title: string,
  scopeKey: string,
  asked: boolean,
  outcome = '',
  chatId: string | null = state.currentChatId,
): void {
  const name = title || service || 'this service'
  const key = `${service}|${scopeKey}`
  changePermissions((store) => {
    const pending = listOf(store.pending132) as PendingAsk[]
    const others = pending.filter((ask) => ask.key !== key)
    const ask = { service, title: name, detail: '', scopeKey, key, at: Date.now() }
    store.pending132 = asked ? [ask, ...others].slice(0, mostPending) : others
  })
  VexoraActivity102.record(
    'permission',
    asked ? `Asked: ${name}` : `Answered: ${name} — ${outcome || 'answered'}`,
    chatId,
  )
  const chat = chatId && state.chats[chatId]
  if (!chat) return
  if (asked) logChatEvent20(chat, 'permission.asked', { service, title: name })
  else logChatEvent20(chat, 'permission.replied', { service, title: name, outcome })
}

export function permDenialStore131(service: string, note: string): void {
  changePermissions((store) => {
    const denials = listOf(store.denials131) as Denial[]
    store.denials131 = [{ service, note: cut(note, longestNote), at: Date.now() }, ...denials].slice(0, mostDenials)
  })
}

/** What the user wanted last, instead of sharing something with a service. */
export function permLastDenial131(service: string): Denial | null {
  const denials = listOf(permsLoad6().denials131) as Denial[]
  return denials.find((denial) => String(denial.service) === service) ?? null
}

export function pendingPermList132(): PendingAsk[] {
  return listOf(permsLoad6().pending132) as PendingAsk[]
}
