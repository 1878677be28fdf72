import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'
import { wildcardMatches } from '#rules/wildcards'

export type Effect = 'allow' | 'deny' | 'ask'

/** Who may do what. In both patterns "*" stands for anything but a line break; an empty one is for everything. */
export interface PermissionRule {
  action: string
  resource: string
  effect: Effect
}

export interface PermissionDecision {
  effect: Effect
  /** The rule that has decided. */
  matched: PermissionRule | null
  reason:
    | 'no-rules-deny-all'
    | 'no-match-default-ask'
    | 'last-match-wins'
    | 'unattended-deny-first'
    | 'unattended-never-asks'
  notice?: string
}

const strictness: Record<Effect, number> = { allow: 0, ask: 1, deny: 2 }

const lineBreak = /[\n\r\u2028\u2029]/

/** Whatever the case of the letters. */
export function patternMatches(pattern: unknown, value: unknown): boolean {
  const wanted = textOf(pattern).trim().toLowerCase()
  return wanted === '' || wanted === '*' || wildcardMatches(wanted, textOf(value).toLowerCase(), lineBreak)
}

/**
 * The last rule that matches decides, so that what the user has set for a session stands above an agent's own rules.
 * A path is also looked up in its shortest form, where only a stricter answer counts: "./a/../keys" is "keys".
 */
export function evaluateRules(rules: unknown, action: string, resource: string): PermissionDecision {
  const list = listOf(rules)
  if (list.length === 0) {
    return { effect: 'deny', matched: null, reason: 'no-rules-deny-all', notice: 'no permission rules loaded' }
  }
  const known = rulesIn(list)
  const [asWritten, asPath] = coversOf(action, resource).map((covers) => decisionOf(known.findLast(covers)))
  return asPath!.matched && strictness[asPath!.effect] > strictness[asWritten!.effect] ? asPath! : asWritten!
}

const isRule = (rule: unknown): rule is PermissionRule => isRecord(rule)
const rulesIn = (rules: readonly unknown[]) => rules.filter(isRule)

function decisionOf(matched: PermissionRule | undefined): PermissionDecision {
  if (!matched) return { effect: 'ask', matched: null, reason: 'no-match-default-ask' }
  const effect = Object.hasOwn(strictness, textOf(matched.effect)) ? matched.effect : 'ask'
  return { effect, matched, reason: 'last-match-wins' }
}

/** For what runs while nobody watches: one rule that forbids is enough, and what would be asked is refused. */
export function evaluateUnattended(rules: unknown, action: string, resource: string): PermissionDecision {
  const covers = coversOf(action, resource)
  const denying = rulesIn(listOf(rules)).find(
    (rule) => rule.effect === 'deny' && covers.some((covered) => covered(rule)),
  )
  if (denying) return { effect: 'deny', matched: denying, reason: 'unattended-deny-first' }
  const decision = evaluateRules(rules, action, resource)
  return decision.effect === 'ask' ? { ...decision, effect: 'deny', reason: 'unattended-never-asks' } : decision
}

/** Of two rules that both match, the later one decides: those of the session stand behind those of the agent. */
export function mergeRulesets(first: unknown, second: unknown): PermissionRule[] {
  return [...listOf(first), ...listOf(second)] as PermissionRule[]
}

/** The tests for a rule: to the letter, and with both sides in the shortest form of a path. */
function coversOf(action: string, resource: string): ((rule: PermissionRule) => boolean)[] {
  return [textOf, shortestPath].map((read) => {
    const value = read(resource)
    return (rule) => patternMatches(rule.action, action) && patternMatches(read(rule.resource), value)
  })
}

/** Without "." and "..", as far as they lead nowhere else. What is no path comes back as it was. */
function shortestPath(value: unknown): string {
  const text = textOf(value).trim()
  if (text.includes('://') || !/[/\\]/.test(text)) return text
  const segments = text.replaceAll('\\', '/').split('/')
  const kept: string[] = []
  segments.forEach((segment, place) => {
    const isInside = place > 0 && place < segments.length - 1
    if (segment === '.' || (segment === '' && isInside)) return
    const before = kept.at(-1)
    if (segment !== '..' || before === undefined || before === '..') kept.push(segment)
    else if (before !== '') kept.pop()
  })
  return kept.join('/') || '.'
}
