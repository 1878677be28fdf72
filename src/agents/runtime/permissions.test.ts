/*
 * Checks how rules decide whether an action on a resource is allowed, asked about or denied.
 * Patterns are tested alone first, then whole lists of rules against an expectation worked out by
 * hand in the test, and last the reasons and the merging of two lists. The large test tries every
 * ordered triple of its rules on every spelling of two paths.
 */
import { expect, test } from 'vitest'
import {
  type Effect,
  evaluateRules,
  evaluateUnattended,
  mergeRulesets,
  type PermissionRule,
  patternMatches,
} from '#agents/runtime/permissions'
import { expectLittleWork } from '../../../tests/support/hostile'

// Only "*" is a wildcard: "." and "?" stand for themselves, and case and outer blanks don't count.
// The parts around a "*" may not overlap, so "ab*ba" needs at least four letters and "aba" fails.
test.each([
  ['', undefined, true],
  [' * ', 'a\nb', true],
  ['rm*', 'RM -rf build', true],
  ['a.c', 'abc', false],
  ['a?c', 'abc', false],
  ['secret', 'secrets', false],
  ['a*b', 'a\nb', false],
  ['*a*b*', 'xaxxbx', true],
  ['ab*ba', 'aba', false],
  ['vault:*', 'vault', false],
  ['vault:*', 'vault:shop.example', true],
])('the pattern %j and %j', (pattern, value, matches) => {
  expect(patternMatches(pattern, value)).toBe(matches)
})

test('a pattern that was made to take forever is read at once', () => {
  // The text has no "b", so a matcher that goes back over each "*" would try a vast number of ways
  // to share out the letters before it gave up.
  expectLittleWork(() => expect(patternMatches(`${'*a'.repeat(2000)}*b`, 'a'.repeat(20_000))).toBe(false))
})

/**
 * The order is the ranking that `strictness` reads: allow 0, ask 1, deny 2.
 */
const effects: Effect[] = ['allow', 'ask', 'deny']
const strictness = (effect: Effect) => effects.indexOf(effect)

/** Each path with the other ways to write it, and the patterns that are meant for it. */
const places = [
  { path: 'keys/a', also: ['./keys/a', 'src/../keys/a', 'keys//a', 'keys\\a', 'keys/./b/../a', 'KEYS/a'] },
  { path: '/etc/hosts', also: ['/etc/../etc/hosts', '//etc/hosts', '/../etc/hosts'] },
]
/**
 * What each pattern covers is written by hand, so the expected result doesn't rest on the matcher
 * under test.
 */
const patterns: [pattern: string, covers: string[]][] = [
  ['*', ['keys/a', '/etc/hosts']],
  ['keys/*', ['keys/a']],
  ['./keys/*', ['keys/a']],
  ['k*/a', ['keys/a']],
  ['/etc/*', ['/etc/hosts']],
  ['other/*', []],
]

test('no order of rules, no wildcard and no way to write a path lets through what a rule forbids', () => {
  const rules = patterns.flatMap(([resource, covers]) =>
    effects.map((effect) => ({ rule: { action: 'read', resource, effect }, covers })),
  )
  // Six patterns with three effects make 18 rules; each place in a triple takes any of them,
  // repeats included.
  const sets = rules.flatMap((one) => rules.flatMap((two) => rules.map((three) => [one, two, three])))
  const wrong: unknown[] = []
  for (const set of sets) {
    const list = set.map(({ rule }) => rule)
    for (const { path, also } of places) {
      const matching = set.filter(({ covers }) => covers.includes(path)).map(({ rule }) => rule.effect)
      const last = matching.at(-1) ?? 'ask'
      // With nobody there to ask, "ask" must end as a denial, and so must an earlier deny that a
      // later allow outweighs: deny, then allow, on "keys/a" gives "allow" as the last match but
      // has to be denied here.
      const isForbidden = matching.includes('deny') || last === 'ask'
      for (const resource of [path, ...also]) {
        const { effect } = evaluateRules(list, 'read', resource)
        // Only a laxer answer is wrong here, as another spelling may be judged more strictly than
        // the plain path.
        if (strictness(effect) < strictness(last)) wrong.push([list, resource, effect])
        const alone = evaluateUnattended(list, 'read', resource).effect
        if (isForbidden && alone !== 'deny') wrong.push([list, resource, 'alone'])
      }
      // Written plainly, nothing is stricter than the rules are either.
      if (!list.some(({ resource }) => resource.startsWith('./')) && evaluateRules(list, 'read', path).effect !== last)
        wrong.push([list, path])
    }
  }
  // Makes sure that the loops had their 5832 sets to work on, since an empty list of faults would
  // also come from no work.
  expect(sets.length).toBe(18 ** 3)
  expect(wrong.slice(0, 3)).toEqual([])
})

const rule = (action: string, resource: string, effect: string) => ({ action, resource, effect }) as PermissionRule

// An empty list denies, but a list without one usable rule asks. An unknown effect still counts as
// the last match and is read as "ask".
test.each<[string, unknown, string, string, Effect, string]>([
  ['no rules', [], 'exec', 'ls', 'deny', 'no-rules-deny-all'],
  ['nothing that is a rule', ['deny', null], 'exec', 'ls', 'ask', 'no-match-default-ask'],
  ['an unknown effect', [rule('*', '*', 'maybe')], 'exec', 'ls', 'ask', 'last-match-wins'],
  [
    'a later rule',
    [rule('*', '*', 'allow'), rule('exec', 'rm*', 'deny')],
    'exec',
    'rm -r a',
    'deny',
    'last-match-wins',
  ],
  ['another command', [rule('*', '*', 'allow'), rule('exec', 'rm*', 'deny')], 'exec', 'ls', 'allow', 'last-match-wins'],
  [
    'the other order',
    [rule('exec', 'rm*', 'deny'), rule('*', '*', 'allow')],
    'exec',
    'rm a',
    'allow',
    'last-match-wins',
  ],
])('%s', (_, rules, action, resource, effect, reason) => {
  expect(evaluateRules(rules, action, resource)).toMatchObject({ effect, reason })
})

test('a rule of the session stands above one of the agent', () => {
  const agent = [rule('tavily', '*', 'allow')]
  // The session's rules come behind the agent's, so its "ask" is the last match, although its
  // pattern is the broader one.
  expect(evaluateRules(mergeRulesets(agent, [rule('*', '*', 'ask')]), 'tavily', 'tavily').effect).toBe('ask')
})
