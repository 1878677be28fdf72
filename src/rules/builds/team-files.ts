import { secretName129 } from '#rules/safety/redact'
import { cut, safely, textOf } from '#rules/text'

/** The one-line values of a file: their key in the front matter, and their name in the records here. */
const frontFields = [
  ['vexora-team', 'version'],
  ['name', 'name'],
  ['description', 'description'],
  ['agent-mode', 'agentMode'],
  ['agent-model', 'agentModel'],
  ['agent-hidden', 'agentHidden'],
  ['agent-variant', 'agentVariant'],
  ['agent-temperature', 'agentTemperature'],
  ['agent-steps', 'agentSteps'],
  ['agent-depth', 'agentDepth'],
] as const
const listSections = ['members', 'routines', 'projects'] as const

type FrontField = (typeof frontFields)[number][1]
type ListSection = (typeof listSections)[number]

/** All that a file says; an absent value is empty text. */
export interface TeamFile extends Record<FrontField, string>, Record<ListSection, string[]> {
  instructions: string
  _frontKeys: string[]
}

export interface TeamSetup
  extends Partial<Record<Exclude<FrontField, 'version' | 'agentHidden'>, string>>,
    Partial<Record<ListSection, string[]>> {
  instructions?: string
  agentHidden?: boolean
}

export interface TeamFileCheck {
  ok: boolean
  errors: string[]
  warnings: string[]
}

export const TEAM_FILE_KEYS76: readonly string[] = [
  ...frontFields.slice(0, 3).map(([key]) => key),
  'instructions',
  ...listSections,
  ...frontFields.slice(3).map(([key]) => key),
]

/** In lower case, without "-" and "_". */
export const TEAM_FILE_FORBIDDEN76: readonly string[] = [
  'password',
  'secret',
  'token',
  'apikey',
  'credential',
  'credentials',
  'privatekey',
  'conversations',
  'messages',
  'permissions',
  'memory',
  'computer',
  'vault',
  'login',
  'logins',
]

/** Words that go with secrets, and how keys of known services begin; "risk-or-reward" is none. */
export function teamFileSecretRe76(): RegExp {
  return /password|passwd|secret|token|credential|bearer|api[-_]?key|private[-_]?key|(?<![a-z0-9])sk-(?:or|proj|ant)-|gh[po]_|github_pat_|AKIA[A-Z0-9]{16}/i
}

const hasSecret = (text: string) => teamFileSecretRe76().test(text)

export function teamFileParse76(text: string): { ok: true; file: TeamFile } | { ok: false; error: string } {
  const [, front, body] = /^---\r?\n([\s\S]*?)\r?\n---\r?\n([\s\S]*)$/.exec(text ?? '') ?? []
  if (front === undefined || body === undefined) {
    const error = 'That file does not look like a Vexora team file — it needs a frontmatter block at the top.'
    return { ok: false, error }
  }
  const values = new Map<string, string>()
  for (const line of front.split(/\r?\n/)) {
    const trimmed = line.trim()
    if (!trimmed || trimmed.startsWith('#')) continue
    const [, key, value] = /^([\w-]+):(.*)$/s.exec(line) ?? []
    if (key === undefined || value === undefined) {
      return { ok: false, error: `The frontmatter line "${cut(trimmed, 60)}" is not a key: value pair.` }
    }
    values.set(key, value.trim().replace(/^["']/, '').replace(/["']$/, ''))
  }
  const sections = sectionsOf(body)
  const lines = (name: string) => sections.get(name) ?? []
  const file = {
    ...Object.fromEntries(frontFields.map(([key, field]) => [field, values.get(key) ?? ''])),
    instructions: lines('instructions').join('\n').trim(),
    ...Object.fromEntries(listSections.map((name) => [name, lines(name).map(listItem).filter(Boolean)])),
    _frontKeys: [...values.keys()],
  }
  return { ok: true, file: file as TeamFile }
}

/** The lines under each "##" heading, without the blank ones. */
function sectionsOf(body: string): Map<string, string[]> {
  const sections = new Map<string, string[]>()
  let current: string[] | undefined
  for (const line of body.split(/\r?\n/)) {
    const heading = /^##\s+(\S.*)$/s.exec(line)?.[1]?.trimEnd().toLowerCase()
    if (heading) {
      current = sections.get(heading) ?? []
      sections.set(heading, current)
    } else if (line.trim()) {
      current?.push(line)
    }
  }
  return sections
}

/** Without its bullet. Two stars are no bullet, they make the text bold. */
function listItem(line: string): string {
  return line.trim().replace(/^(?:-|\*(?!\*))\s*/, '')
}

const MAX_NAME = 120
const MAX_ITEMS = 20

type Rule = readonly [broken: (file: TeamFile) => boolean, error: string]

const otherThan = (text: string, ...allowed: string[]) => text !== '' && !allowed.includes(text)
const outside = (text: string, least: number, most: number) =>
  text !== '' && !(Number(text) >= least && Number(text) <= most)

const fieldRules: readonly Rule[] = [
  [(file) => file.version !== '1', 'The file is not a version 1 team file (vexora-team: 1).'],
  [(file) => !file.name.trim(), 'The file has no name.'],
  [(file) => file.name.length > MAX_NAME, `The name is too long (over ${MAX_NAME} characters).`],
  [(file) => otherThan(file.agentMode, 'primary', 'subagent'), 'The agent mode must be "primary" or "subagent".'],
  [(file) => otherThan(file.agentHidden, 'true', 'false'), 'The agent-hidden field must be "true" or "false".'],
  [(file) => outside(file.agentTemperature, 0, 2), 'The agent-temperature field must be between 0 and 2.'],
  [(file) => outside(file.agentSteps, 1, 100), 'The agent-steps field must be between 1 and 100.'],
  [
    (file) => otherThan(file.agentDepth, 'quick', 'standard', 'deep'),
    'The agent-depth field must be "quick", "standard" or "deep".',
  ],
]

const entryLabels: Record<ListSection, string> = {
  members: 'A member entry',
  routines: 'A routine entry',
  projects: 'A project entry',
}

/** Errors keep a file out; warnings are only told. */
export function teamFileValidate76(file: TeamFile): TeamFileCheck {
  const errors = fieldRules.filter(([broken]) => broken(file)).map(([, error]) => error)
  const warnings: string[] = []
  for (const key of file._frontKeys) {
    if (TEAM_FILE_KEYS76.includes(key)) continue
    const forbidden = TEAM_FILE_FORBIDDEN76.includes(key.toLowerCase().replace(/[-_]/g, ''))
    if (forbidden || hasSecret(key)) errors.push(`The file carries a forbidden field: ${key}.`)
    else warnings.push(`The field "${key}" is not part of a team file and will be ignored.`)
  }
  const secretive = [
    ...(hasSecret(file.instructions) ? ['The instructions'] : []),
    ...listSections.flatMap((name) => file[name].filter(hasSecret).map(() => entryLabels[name])),
  ]
  errors.push(...secretive.map((label) => `${label} looks like a secret and cannot be imported.`))
  const tooLong = listSections.filter((name) => file[name].length > MAX_ITEMS)
  errors.push(...tooLong.map((name) => `Too many ${name} (over ${MAX_ITEMS}).`))
  return { ok: errors.length === 0, errors, warnings }
}

/** Leaves out members with the name of a secret and empties texts that look like one; `stripped` lists them. */
export function teamFileStripSecrets76<T>(value: T): { cleaned: Partial<T>; stripped: string[] } {
  const stripped: string[] = []
  const walk = (part: unknown): unknown => {
    if (Array.isArray(part)) return part.map(walk)
    if (typeof part === 'string' && hasSecret(part)) {
      stripped.push('(a value)')
      return ''
    }
    if (!part || typeof part !== 'object') return part
    const kept: [string, unknown][] = []
    for (const [name, member] of Object.entries(part)) {
      if (secretName129(name) || hasSecret(name)) stripped.push(name)
      else kept.push([name, walk(member)])
    }
    return Object.fromEntries(kept)
  }
  // A value that cannot be walked to its end is taken out whole.
  return safely(() => ({ cleaned: walk(value ?? {}) as Partial<T>, stripped }), {
    cleaned: {},
    stripped: ['(a value)'],
  })
}

export function teamFileBuild76(setup?: TeamSetup | null): string {
  const name = withoutBreaks(setup?.name) || 'Vexora team setup'
  const values: Partial<Record<FrontField, string>> = {
    ...setup,
    version: '1',
    name,
    agentHidden: setup?.agentHidden === true ? 'true' : '',
  }
  const front = frontFields.flatMap(([key, field]) => {
    const value = withoutBreaks(values[field])
    return value ? [`${key}: ${quoted(value)}`] : []
  })
  const section = (title: string, lines: string[] = []) => (lines.length ? [`## ${title}`, '', ...lines, ''] : [])
  const items = (list: string[] = [], note = '') => list.map((item) => `- ${withoutBreaks(item)}${note}`)
  // Headings of their own would end them: what comes after one would be read as another section.
  const instructions = setup?.instructions?.trim().replace(/^##(?=\s)/gm, '###')
  return [
    '---',
    ...front,
    '---',
    '',
    `# ${name}`,
    '',
    ...section('Instructions', instructions ? [instructions] : []),
    ...section('Members', items(setup?.members)),
    ...section('Routines', items(setup?.routines, ' (paused)')),
    ...section('Projects', items(setup?.projects)),
  ].join('\n')
}

function withoutBreaks(value: unknown): string {
  return textOf(value)
    .replace(/\r\n|\r|\n/g, ' ')
    .trim()
}

/** Readers take one quote off either end, so a value that has one there of its own gets another around it. */
function quoted(value: string): string {
  return /^["']|["']$/.test(value) ? `"${value}"` : value
}

/** What the user reads before anything is applied. */
export function teamFileReview76(file: TeamFile, check?: TeamFileCheck): string {
  const listed = (items: string[], note = '') => (items.length ? items.join(', ') + note : '(none)')
  const excerpt = cut(file.instructions, 200)
  const lines = [
    `Team file: ${file.name || '(no name)'}${file.description && ` — ${file.description}`}`,
    `Instructions: ${excerpt || '(none)'}${excerpt === file.instructions ? '' : '…'}`,
    `Members: ${listed(file.members)}`,
    `Routines: ${listed(file.routines, ' — these arrive PAUSED, never running')}`,
    `Projects: ${listed(file.projects)}`,
  ]
  if (file.agentMode || file.agentModel) {
    const hidden = file.agentHidden.toLowerCase() === 'true' ? ' · hidden' : ''
    lines.push(`Agent: ${file.agentMode || 'primary'} · ${file.agentModel || 'Auto'}${hidden}`)
  }
  lines.push(
    'Connections: none are turned on by a team file — they stay OFF until you approve each one.',
    'Nothing in this file carries credentials, conversations, permissions, memory or computer access.',
  )
  if (check?.warnings.length) lines.push(`Notes: ${check.warnings.join(' ')}`)
  if (check && !check.ok) lines.push(`Problems: ${check.errors.join(' ')}`)
  return lines.join('\n')
}
