import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

export const LEVELS105 = ['allow', 'ask', 'deny'] as const
export type Level = (typeof LEVELS105)[number]

/** What an item of the assistant's own work may do: `read` stands for running or using it. */
export interface ItemRule {
  read: Level
  write: Level
}

export interface WebsiteGrant {
  origin: string
  grantedAt: number
  /** How it came about. */
  via: string
}

export interface ItemRules {
  items: Record<string, ItemRule>
  websites: WebsiteGrant[]
  trainingOptOut: boolean
}

const most = { items: 500, websites: 100, key: 200, via: 100 }

export function normPerm105(raw: unknown): ItemRule {
  const { read, write } = recordOf(raw)
  return { read: levelOf(read) ?? 'ask', write: levelOf(write) ?? 'ask' }
}

export function normPerms105(raw: unknown, now: number): ItemRules {
  const { items, websites, trainingOptOut } = recordOf(raw)
  const rules = Object.entries(recordOf(items))
    .slice(0, most.items)
    .filter(([, rule]) => isRecord(rule))
  return {
    items: Object.fromEntries(rules.map(([key, rule]) => [cut(key, most.key), normPerm105(rule)])),
    websites: listOf(websites)
      .filter(isRecord)
      .filter(({ origin }) => typeof origin === 'string' && origin)
      .slice(0, most.websites)
      .map(({ origin, grantedAt, via }) => ({
        origin: cut(textOf(origin), most.key),
        grantedAt: (Number.isFinite(grantedAt) && (grantedAt as number)) || now,
        via: cut(textOf(via), most.via),
      })),
    trainingOptOut: trainingOptOut === true,
  }
}

/** What the user never made a rule for is allowed: Ask and Deny only ever come from the user. */
export function permFor105(store: ItemRules, key: unknown, operation: string): Level {
  const name = textOf(key)
  return Object.hasOwn(store.items, name) ? store.items[name]![sideOf(operation)] : 'allow'
}

/** Whoever shows both levels sets both at the first change: the one that isn't set here begins as "ask". */
export function setPerm105(store: ItemRules, key: unknown, operation: string, level: unknown): ItemRule | undefined {
  const chosen = levelOf(level)
  if (!chosen) return undefined
  const name = cut(textOf(key), most.key)
  const rule = normPerm105(Object.hasOwn(store.items, name) ? store.items[name] : null)
  rule[sideOf(operation)] = chosen
  store.items[name] = rule
  return rule
}

export function grantWebsite105(store: ItemRules, site: unknown, via: unknown, now: number): WebsiteGrant | undefined {
  const origin = cut(textOf(site).trim(), most.key)
  if (!origin) return undefined
  const known = store.websites.find((grant) => grant.origin === origin)
  if (known) return Object.assign(known, { grantedAt: now, via: textOf(via) || known.via })
  const grant = { origin, grantedAt: now, via: textOf(via) }
  store.websites.push(grant)
  return grant
}

export function revokeWebsite105(store: ItemRules, origin: unknown): void {
  store.websites = store.websites.filter((grant) => grant.origin !== textOf(origin))
}

const levelOf = (value: unknown) => LEVELS105.find((level) => level === value)
const sideOf = (operation: string) => (operation === 'write' ? 'write' : 'read')
