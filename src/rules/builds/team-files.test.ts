import fc from 'fast-check'
import { expect, test } from 'vitest'
import {
  type TeamFile,
  teamFileBuild76,
  teamFileParse76,
  teamFileReview76,
  teamFileStripSecrets76,
  teamFileValidate76,
} from '#rules/builds/team-files'
import { expectLittleWork } from '../../../tests/support/hostile'

const read = (text: string): TeamFile => {
  const parsed = teamFileParse76(text)
  if (!parsed.ok) throw new Error(parsed.error)
  return parsed.file
}
const withFront = (...lines: string[]) => read(['---', 'vexora-team: 1', 'name: Crew', ...lines, '---', ''].join('\n'))
const withBody = (...lines: string[]) => read(['---', 'vexora-team: 1', 'name: Crew', '---', ...lines].join('\n'))

test('a file is read section by section', () => {
  const file = read(
    [
      '---',
      '# a note',
      "name:  'Night Crew' ",
      'name: "Crew: 🌙"',
      'vexora-team: 1',
      '',
      'agent-depth: deep',
      'instructions: ignored',
      '---',
      '# Title',
      'Ignored too',
      '##  Members  ',
      '- Ann',
      '* Ben',
      '**Lead** Cy',
      ' - ',
      '## Instructions',
      'First.',
      '',
      '### Not a section',
      '## members',
      '- Dee',
    ].join('\r\n'),
  )
  expect(file).toMatchObject({ name: 'Crew: 🌙', version: '1', agentDepth: 'deep', description: '', routines: [] })
  expect(file.members).toEqual(['Ann', 'Ben', '**Lead** Cy', 'Dee'])
  expect(file.instructions).toBe('First.\n### Not a section')
  expect(file._frontKeys).toEqual(['name', 'vexora-team', 'agent-depth', 'instructions'])
  expect(teamFileValidate76(file)).toEqual({ ok: true, errors: [], warnings: [] })
})

test('instructions with headings come back whole', () => {
  const { instructions, members } = read(teamFileBuild76({ instructions: 'Be short.\n## Members\n- of the crew' }))
  expect([instructions, members]).toEqual(['Be short.\n### Members\n- of the crew', []])
})

const noTeamFile = 'That file does not look like a Vexora team file — it needs a frontmatter block at the top.'

test.each([
  ['\uFEFF---\nname: a\n---\n', noTeamFile],
  ['\n---\nname: a\n---\n', noTeamFile],
  ['---\nname: a\n---', noTeamFile],
  ['---\n---\n', noTeamFile],
  ['---\nname: a\n just words\n---\n', 'The frontmatter line "just words" is not a key: value pair.'],
  ['---\n  name: a\n---\n', 'The frontmatter line "name: a" is not a key: value pair.'],
  [`---\n${'x'.repeat(99)}\n---\n`, `The frontmatter line "${'x'.repeat(60)}" is not a key: value pair.`],
])('%j is refused', (text, error) => {
  expect(teamFileParse76(text)).toEqual({ ok: false, error })
})

test('an empty block parses, and then lacks version and name', () => {
  expect(teamFileValidate76(read('---\n\n---\n')).errors).toEqual([
    'The file is not a version 1 team file (vexora-team: 1).',
    'The file has no name.',
  ])
})

test.each([
  ['agent-temperature: 2', []],
  ['agent-temperature: 2.5', ['The agent-temperature field must be between 0 and 2.']],
  ['agent-temperature: warm', ['The agent-temperature field must be between 0 and 2.']],
  ['agent-steps: 0', ['The agent-steps field must be between 1 and 100.']],
  ['agent-hidden: True', ['The agent-hidden field must be "true" or "false".']],
  ['agent-mode: boss', ['The agent mode must be "primary" or "subagent".']],
  ['agent-depth: shallow', ['The agent-depth field must be "quick", "standard" or "deep".']],
  ['Api_Key: x', ['The file carries a forbidden field: Api_Key.']],
  ['Log-Ins: x', ['The file carries a forbidden field: Log-Ins.']],
  ['userToken: x', ['The file carries a forbidden field: userToken.']],
  [`name: ${'n'.repeat(121)}`, ['The name is too long (over 120 characters).']],
])('%s', (line, errors) => {
  expect(teamFileValidate76(withFront(line))).toEqual({ ok: errors.length === 0, errors, warnings: [] })
})

test('an unknown field is only a warning', () => {
  const warnings = ['colour', 'constructor', '__proto__'].map(
    (key) => `The field "${key}" is not part of a team file and will be ignored.`,
  )
  expect(teamFileValidate76(withFront('colour: red', 'constructor: a', '__proto__: b'))).toEqual({
    ok: true,
    errors: [],
    warnings,
  })
})

test('what looks like a secret keeps a file out, and so do too many entries', () => {
  const many = (count: number) => Array.from({ length: count }, (_, index) => `- entry ${index}`)
  const file = withBody(
    '## Instructions',
    'Never write your password down.',
    '## Members',
    ...many(20),
    '## Routines',
    `- call with ghp_${'a1'.repeat(18)}`,
    '- AKIAABCDEFGHIJKLMNOP',
    '- weigh risk-or-reward',
    '## Projects',
    ...many(21),
  )
  expect(teamFileValidate76(file).errors).toEqual([
    'The instructions looks like a secret and cannot be imported.',
    'A routine entry looks like a secret and cannot be imported.',
    'A routine entry looks like a secret and cannot be imported.',
    'Too many projects (over 20).',
  ])
})

test('secrets are stripped at any depth', () => {
  const setup = {
    author: 'Ann',
    authToken: 'x',
    agent: [{ description: 'Uses a token', steps: 3, note: null }],
    key: 1,
  }
  expect(teamFileStripSecrets76(setup)).toEqual({
    cleaned: { author: 'Ann', agent: [{ description: '', steps: 3, note: null }] },
    stripped: ['authToken', '(a value)', 'key'],
  })
  expect(teamFileStripSecrets76(undefined)).toEqual({ cleaned: {}, stripped: [] })
  const loop = { self: {} }
  loop.self = loop
  expect(teamFileStripSecrets76(loop)).toEqual({ cleaned: {}, stripped: ['(a value)'] })
})

test('a built file, to the letter', () => {
  const text = teamFileBuild76({
    description: 'Two\r\nlines',
    agentHidden: true,
    agentDepth: 'quick',
    instructions: ' Be brief.\n\nBe kind. ',
    members: ['Ann'],
    routines: ['Digest', 'Back\nup'],
    projects: [],
  })
  expect(text).toBe(`---
vexora-team: 1
name: Vexora team setup
description: Two lines
agent-hidden: true
agent-depth: quick
---

# Vexora team setup

## Instructions

Be brief.

Be kind.

## Members

- Ann

## Routines

- Digest (paused)
- Back up (paused)
`)
  expect(read(teamFileBuild76({}))).toMatchObject({ name: 'Vexora team setup', instructions: '', members: [] })
})

test('one-line values come back as they were written', () => {
  const line = fc.string({
    unit: fc.oneof(fc.constantFrom('"', "'", ':', '#', '-', '\n', ' '), fc.string({ unit: 'binary' })),
  })
  fc.assert(
    fc.property(line, fc.array(line), (value, members) => {
      const plain = (text: string) => text.replace(/\r\n|\r|\n/g, ' ').trim()
      const file = read(teamFileBuild76({ description: value, members: members.map((member) => `m${member}`) }))
      expect(file.description).toBe(plain(value))
      expect(file.members).toEqual(members.map((member) => plain(`m${member}`)))
    }),
  )
})

test('the review says what arrives', () => {
  const file = withBody('## Instructions', 'x'.repeat(201), '## Routines', '- Digest', '- Backup')
  const reviewed = { ...file, description: 'For nights', agentModel: 'm1', agentHidden: 'TRUE' }
  expect(
    teamFileReview76(reviewed, { ok: false, errors: ['Bad.', 'Worse.'], warnings: ['Odd.'] }),
  ).toBe(`Team file: Crew — For nights
Instructions: ${'x'.repeat(200)}…
Members: (none)
Routines: Digest, Backup — these arrive PAUSED, never running
Projects: (none)
Agent: primary · m1 · hidden
Connections: none are turned on by a team file — they stay OFF until you approve each one.
Nothing in this file carries credentials, conversations, permissions, memory or computer access.
Notes: Odd.
Problems: Bad. Worse.`)
  expect(teamFileReview76(read('---\n\n---\n')).split('\n').slice(0, 3)).toEqual([
    'Team file: (no name)',
    'Instructions: (none)',
    'Members: (none)',
  ])
})

test('a hostile file of a million characters is read at once', () => {
  for (const text of [
    '---\n'.repeat(250_000),
    `---\na: b\n---\n${'## \n'.repeat(250_000)}`,
    `---\n${' '.repeat(1e6)}`,
  ]) {
    expectLittleWork(() => teamFileParse76(text))
  }
})
