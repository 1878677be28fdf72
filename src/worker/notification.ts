const usualTitle = 'Vexora'
const usualTag = 'vexora'

interface Action {
  action: string
  title: string
}

export interface NotificationData {
  url: string
  token?: string
  approvalId?: string
  kind?: string
}

export interface ShownNotification {
  title: string
  options: { body: string; tag: string; data: NotificationData; actions?: Action[] }
}

/** A push is never dropped in silence: without its content it still says that there is something to see. */
export const unknownReminder: Record<string, unknown> = { body: 'Open Vexora to see your reminder.' }

/** What is shown, from a payload that a page or the relay has sent. */
export function readNotification(payload: Record<string, unknown>, appPage: string): ShownNotification {
  const data: NotificationData = { url: text(payload.url) || appPage }
  for (const name of ['token', 'approvalId', 'kind'] as const) {
    const value = text(payload[name])
    if (value) data[name] = value
  }
  const actions = (Array.isArray(payload.actions) ? payload.actions : []).filter(isAction).slice(0, 2)
  const body = text(payload.body)
  const tag = text(payload.tag) || usualTag
  return {
    title: text(payload.title) || usualTitle,
    options: { body, tag, data, ...(actions.length > 0 && { actions }) },
  }
}

function isAction(value: unknown): value is Action {
  const { action, title } = (value ?? {}) as Partial<Action>
  return Boolean(text(action) && text(title))
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '')
