import { isRecord, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

export const LEVELS105 = ['allow', 'ask', 'deny'] as const
export type Level = (typeof LEVELS105)[number]

/** Whether a piece of the assistant's own work, such as a scheduled task, may run. */
export interface ItemRules {
  items: Record<string, { read: Level }>
  /** The user doesn't want models trained on their chats. It is on record, and goes along with a copy of their data. */
  trainingOptOut: boolean
}

const most = { items: 500, key: 200 }

export function normPerms105(raw: unknown): ItemRules {
  const rules = Object.entries(recordOf(recordOf(raw).items))
    .slice(0, most.items)
    .filter(([, rule]) => isRecord(rule))
  return {
    items: Object.fromEntries(
      rules.map(([key, rule]) => [cut(key, most.key), { read: levelOf(recordOf(rule).read) ?? 'ask' }]),
    ),
    trainingOptOut: recordOf(raw).trainingOptOut === true,
  }
}

/** What the user never made a rule for is allowed: Ask and Deny only ever come from the user. */
export function permFor105({ items }: ItemRules, key: string): Level {
  return Object.hasOwn(items, key) ? items[key]!.read : 'allow'
}

export function setPerm105({ items }: ItemRules, key: string, level: unknown): void {
  const read = levelOf(level)
  if (read) items[cut(textOf(key), most.key)] = { read }
}

const levelOf = (value: unknown) => LEVELS105.find((level) => level === value)
