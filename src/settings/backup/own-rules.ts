import type { Connector, PermissionRule } from '#core/records'
import { state } from '#core/state'
import { isRecord, listOf, recordOf } from '#rules/record'
import { type ItemRule, LEVELS105, normPerms105 } from '#rules/records/item-rules'

// What the user has forbidden here, or wants to be asked about, stands whatever a file says of it: of both rules the stricter
// one.

export function withoutAllowed<Rule>(rules: Rule[]): Rule[] {
  return rules.filter((rule) => isRecord(rule) && ['ask', 'deny'].includes(String(rule.effect)))
}

/** The last rule that matches decides, so what forbids comes last. Where one side holds all of them, its order stays. */
function together<Rule>(given: Rule[], own: Rule[]): Rule[] {
  const missingIn = (rules: Rule[], others: Rule[]) => {
    const there = new Set(rules.map((rule) => JSON.stringify(rule)))
    return others.filter((rule) => !there.has(JSON.stringify(rule)))
  }
  const added = missingIn(own, given)
  if (added.length === 0) return own
  if (missingIn(given, own).length === 0) return given
  const all = [...added, ...own]
  const forbids = (rule: Rule) => recordOf(rule).effect === 'deny'
  return [...all.filter((rule) => !forbids(rule)), ...all.filter(forbids)]
}

/** Changes what a file holds, once nothing in it allows anything any more. */
export function keepOwnRules(data: Record<string, unknown>): void {
  const rules = together(listOf(data.r6PermRules) as PermissionRule[], withoutAllowed(state.r6PermRules20))
  if (rules.length > 0) data.r6PermRules = rules
  for (const [stored, own] of [
    ['r6Agents', state.r6Agents20],
    ['teamAgents129', state.teamAgents129],
  ] as const) {
    if (Object.hasOwn(data, stored)) data[stored] = listOf(data[stored]).map((agent) => boundAsHere(agent, own))
  }
  keepServicesBound(data)
  // What is said into it was to stay on this device.
  if (state.transcribeRoute117 === 'local') data.transcribeRoute117 = 'local'
  const { items, trainingOptOut } = state.perms105
  if (Object.keys(items).length === 0 && !trainingOptOut) return
  const given = normPerms105(data.perms105)
  const merged = Object.entries(items).map(([id, rule]) => [id, stricter(rule, given.items[id])] as const)
  data.perms105 = {
    items: { ...given.items, ...Object.fromEntries(merged) },
    trainingOptOut: trainingOptOut || given.trainingOptOut,
  }
}

function boundAsHere(agent: unknown, own: readonly object[]): unknown {
  const here = own.map(recordOf).find(({ id }) => id !== undefined && id === recordOf(agent).id)
  const rules = withoutAllowed(listOf(here?.permissions))
  return rules.length > 0
    ? { ...recordOf(agent), permissions: together(listOf(recordOf(agent).permissions), rules) }
    : agent
}

/** The accounts are on the server, and go on being connected where a file knows nothing of them. “Mail it to me” goes to the address that is known here. */
function keepServicesBound(data: Record<string, unknown>): void {
  for (const [id, connector] of Object.entries(state.connectors76)) {
    const { perms = {}, bgSync, draftsTier = 'allow', email, scopeLevel, keyClass } = connector
    const bound = Object.entries(perms).filter(([, level]) => level !== 'allow')
    const onlyReads = scopeLevel === 'read' || keyClass === 'read'
    if (!email && !onlyReads && bound.length === 0 && bgSync !== 'deny' && draftsTier === 'allow') continue
    const all = recordOf(data.connectors76)
    const given = recordOf(all[id]) as Connector
    const levels = bound.map(([label, level]) => [label, stricterLevel(level, given.perms?.[label])] as const)
    const kept: Connector = {
      ...given,
      ...(email && { email }),
      ...(levels.length > 0 && { perms: { ...given.perms, ...Object.fromEntries(levels) } }),
      ...(scopeLevel === 'read' && { scopeLevel }),
      ...(keyClass === 'read' && { keyClass }),
      ...(bgSync === 'deny' && { bgSync }),
      ...(draftsTier !== 'allow' && { draftsTier: stricterLevel(draftsTier, given.draftsTier) }),
    }
    data.connectors76 = { ...all, [id]: kept }
  }
}

function stricter(one: ItemRule, other: ItemRule = { read: 'allow', write: 'allow' }): ItemRule {
  return { read: stricterLevel(one.read, other.read), write: stricterLevel(one.write, other.write) }
}

type Level = ItemRule['read']

const stricterLevel = (one: Level, other: Level = 'allow'): Level =>
  LEVELS105[Math.max(LEVELS105.indexOf(one), LEVELS105.indexOf(other))]!
