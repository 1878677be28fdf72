/*
 * Checks the words in which a plan is put to the user: the one line that repeats the wish, and the
 * folded details with files, claims, open choices and omissions.
 */
import { expect, test } from 'vitest'
import { planDetails, wishIn } from '#builder/plan/plan-words'
import { builderSays } from '#builder/says'
import type { Requirement } from '#rules/builds/requirements'

const claimed = (claim: string) => ({ claim }) as Requirement

// The plan's name steps in for an order such as "Make my", and for the bakery wish, whose 67
// characters are over the limit of 60. An empty wish falls back to the first claim.
test.each([
  ['a to-do list with categories.', 'a to-do list with categories'],
  ['The user wants to build a quiz about capitals', 'a quiz about capitals'],
  ['Eine Website für meine Bäckerei', 'Eine Website für meine Bäckerei'],
  ['Mach mir ein Quiz über Hauptstädte', 'ein Quiz über Hauptstädte'],
  ['I need a pomodoro timer', 'a pomodoro timer'],
  ['Make my pomodoro timer', 'small thing'],
  ['a website for my bakery with a home page, a menu and a contact page', 'small thing'],
  ['', 'A diary'],
])('“%s” is repeated as “%s”', (want, line) => {
  const spec = { requirements: [claimed('A diary')], what_user_wants: '' }
  expect(wishIn(spec, { want, name: 'small thing' })).toBe(line)
})

test('the files are folded, with what was left out and what is still open', () => {
  // Two more than the 12 that are listed, hence "and 2 more" below.
  const requirements = Array.from({ length: 14 }, (_, place) => claimed(`Point ${place + 1}`))
  const files = [{ path: 'a_b.js', desc: 'Adds *all*', req: [] }]
  const plan = { files, dropped32: [{ path: 'x.py', reason: 'no evidence in your request' }] }
  const { title, text } = planDetails(plan, { requirements }, builderSays({ messages: [] }), ['the colours'])
  expect(title).toBe('1 file')
  expect(text).toMatch(
    /^- \*\*a_b\.js\*\*: Adds \\\*all\\\*\n\nFrom what you told me:\n- Point 1\n.*- Point 12\n\n- and 2 more\n\nI will choose .*: the colours\.\n\nLeft out: x\.py/s,
  )
  // A single claim would only repeat the wish, so its section is left out, and the file line
  // stands alone.
  expect(planDetails({ files }, { requirements: [claimed('A page')] }, builderSays({ messages: [] })).text).toBe(
    '- **a_b.js**: Adds \\*all\\*',
  )
})
