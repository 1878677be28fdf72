import { isRecord, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

export const LEVELS105 = ['allow', 'ask', 'deny'] as const
export type Level = (typeof LEVELS105)[number]

/** Of a piece of the assistant's own work, such as a scheduled task: whether it may run, and whether it may change things. */
export interface ItemRule {
  read: Level
  write: Level
}

export interface ItemRules {
  items: Record<string, ItemRule>
  /** The user doesn't want models trained on their chats. It is on record, and goes along with a copy of their data. */
  trainingOptOut: boolean
}

const most = { items: 500, key: 200 }

export function normPerms105(raw: unknown): ItemRules {
  const rules = Object.entries(recordOf(recordOf(raw).items)).slice(0, most.items)
  return {
    items: Object.fromEntries(
      rules.flatMap(([key, rule]) => (isRecord(rule) ? [[cut(key, most.key), normPerm105(rule)]] : [])),
    ),
    trainingOptOut: recordOf(raw).trainingOptOut === true,
  }
}

/** Older rules say nothing of changes, which were allowed then. */
function normPerm105({ read, write = 'allow' }: Record<string, unknown>): ItemRule {
  return { read: levelOf(read) ?? 'ask', write: levelOf(write) ?? 'ask' }
}

/** What the user never made a rule for is allowed: Ask and Deny only ever come from the user. */
export function permFor105({ items }: ItemRules, key: string, operation: keyof ItemRule = 'read'): Level {
  return Object.hasOwn(items, key) ? items[key]![operation] : 'allow'
}

/** The other operation stays as it is. */
export function setPerm105(store: ItemRules, key: string, operation: keyof ItemRule, level: unknown): void {
  const chosen = levelOf(level)
  const name = cut(textOf(key), most.key)
  const rule = { read: permFor105(store, name), write: permFor105(store, name, 'write') }
  if (chosen) store.items[name] = { ...rule, [operation]: chosen }
}

const levelOf = (value: unknown) => LEVELS105.find((level) => level === value)
