/*
 * Turns skill documents and manifests of unknown shape into checked values, and finds and ranks
 * skills. The parser splits a document into metadata and body; validateSkillManifestR5 checks one
 * manifest and fills in defaults, and validManifests applies it to a list, as discovery does with
 * an adapter's answer. Failures come back as refusals with a status, so ok has to be tested before
 * data is read. No state is kept between calls.
 */
import { relativePath } from '#operations/kit/files'
import { textFrom } from '#operations/kit/read'
import {
  type Adapters,
  type Checked,
  call,
  idOf,
  longestText,
  mostFiles,
  pass,
  type Result,
  refuse,
  skillName,
  text,
} from '#operations/mcp-r5/frame'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

/**
 * Each run of other characters becomes one hyphen, so at most one is left to strip at either end:
 * "My  Skill!" becomes "my-skill-" and then "my-skill". A name of punctuation alone ends up empty
 * and is refused, as is one over 64 characters, which isn't cut.
 */
export function normaliseSkillNameR5(given: unknown): Checked<{ name: string }> {
  const name = text(given, 160)
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
  return name && name.length <= 64
    ? pass('normalised', { name })
    : refuse('invalid-name', 'Skill names must use letters, numbers and single hyphens.')
}

export interface SkillDocument {
  /**
   * Keys are in lower case. A field without a value on its own line holds a list, even if no items
   * follow.
   */
  metadata: Record<string, string | string[]>
  body: string
}

/**
 * Counts the lines between the two markers: the opening one has index 0, so the closing one may
 * have index 80 at most.
 */
const mostFieldLines = 79

/**
 * Takes at most one quote from each end, whether or not the two match; quotes and escapes inside
 * stay as they are.
 */
const unquoted = (value: string): string => value.replace(/^['"]/, '').replace(/['"]$/, '')

/** Fields and plain lists only; whatever else the block could say isn't read but refused. */
export function parseSkillFrontMatterR5(source: unknown): Checked<SkillDocument> {
  const document = textFrom(source)
  if (document.length > longestText) return refuse('too-large', 'The skill document is too large.')
  const lines = document.split(/\r\n?|\n/)
  // The marker must be the whole line; a trailing blank is enough for a refusal.
  if (lines[0] !== '---') {
    return refuse('missing-front-matter', 'A skill document must start with a front-matter block.')
  }
  const end = lines.indexOf('---', 1)
  if (end < 0 || end > mostFieldLines + 1) {
    return refuse('invalid-front-matter', 'The front-matter block is missing or too long.')
  }
  // A Map knows only the fields put into it, so a field called "constructor" isn't mistaken for a
  // repeated one, as an inherited property of a plain object could be.
  const metadata = new Map<string, string | string[]>()
  // The list that items currently belong to. It is the same array that metadata holds, so pushing
  // to it fills the field.
  let open: string[] | null = null
  for (const [index, line] of lines.slice(1, end).entries()) {
    if (/^\s*(?:#|$)/.test(line)) continue
    const [, item] = /^\s{2,}-\s+(\S.*)$/.exec(line) ?? []
    // An item without an open list falls through to the field pattern, which wants a letter in the
    // first column, and is refused there.
    if (item && open) {
      open.push(text(unquoted(item.trimEnd()), 240))
      continue
    }
    // Index 0 is the second line of the document, so adding 2 gives the line number as an editor
    // counts it.
    const at = { line: index + 2 }
    const [, key, value = ''] = /^([A-Za-z][\w-]{0,40}):(.*)$/.exec(line) ?? []
    const name = key?.toLowerCase()
    if (!name || metadata.has(name)) {
      const reason = 'The front matter contains an unsupported or repeated field.'
      return refuse('invalid-front-matter', reason, at)
    }
    const told = value.trim()
    // Brackets and braces are refused anywhere in a value, even within quotes, so "tags: [a, b]"
    // must be written as an indented list.
    if (/^[|>&*!]|[{}[\]]/.test(told)) {
      return refuse('unsupported-yaml', 'Advanced YAML features are not accepted.', at)
    }
    // A field with a value closes the list before it, so later items can't land in the wrong
    // field.
    open = told ? null : []
    metadata.set(name, open ?? text(unquoted(told), 500))
  }
  const body = lines.slice(end + 1).join('\n')
  return pass('parsed', { metadata: Object.fromEntries(metadata), body: body.trim() })
}

export interface SkillManifest {
  name: string
  description: string
  version: string
  entry: string
  permissions: string[]
  /**
   * Includes the entry, so it may be one longer than the list in the input.
   */
  files: string[]
  /**
   * Derived from permissions: true as soon as one is asked for.
   */
  requiresApproval: boolean
}

export function validateSkillManifestR5(manifest: unknown): Checked<SkillManifest> {
  if (!isPlainRecord(manifest)) return refuse('invalid-manifest', 'A skill manifest object is required.')
  const name = skillName(manifest.name)
  const description = text(manifest.description, 1000)
  const version = text(manifest.version, 40)
  // A missing or empty entry falls back to SKILL.md.
  const entry = relativePath(manifest.entry || 'SKILL.md')
  if (!name || !description || !version || !entry) {
    const reason = 'The skill name, description, version and safe entry path are required.'
    return refuse('invalid-manifest', reason)
  }
  // Undefined and null both mean that nothing was given; any other value must be a proper list and
  // isn't quietly dropped.
  const { permissions: asked = null, files: listed = null } = manifest
  const isPermission = (one: unknown) => typeof one === 'string' && text(one, 80) !== ''
  if (asked !== null && !(Array.isArray(asked) && asked.length <= 50 && asked.every(isPermission))) {
    return refuse('invalid-permissions', 'Skill permissions must be a bounded list of named capabilities.')
  }
  if (listed !== null && !(Array.isArray(listed) && listed.length <= mostFiles)) {
    return refuse('invalid-files', 'The skill file list is invalid or too large.')
  }
  const files = listOf(listed).map(relativePath)
  // One path that relativePath turns into an empty string refuses the whole manifest.
  if (files.includes('')) {
    const reason = 'Skill file paths must be relative and must not traverse parent directories.'
    return refuse('invalid-files', reason)
  }
  const permissions = listOf(asked).map((one) => text(one, 80))
  // An unlisted entry is put first: SKILL.md with the files [a.md] gives [SKILL.md, a.md].
  return pass('valid', {
    name,
    description,
    version,
    entry,
    permissions,
    files: files.includes(entry) ? files : [entry, ...files],
    requiresApproval: permissions.length > 0,
  })
}

/** The first that is wrong refuses them all, and says where it stands. */
export function validManifests(manifests: readonly unknown[], status: string): Checked<SkillManifest[]> {
  // An empty list passes. On failure the caller's status replaces the manifest's own, while the
  // reason is kept.
  const checked = manifests.map(validateSkillManifestR5)
  const index = checked.findIndex(({ ok }) => !ok)
  return index < 0
    ? pass(
        'valid',
        checked.flatMap((one) => (one.ok ? one.data : [])),
      )
    : refuse(status, checked[index]!.reason, { index })
}

export async function discoverSkillManifestsR5(scope: unknown, adapters?: Adapters): Promise<Result> {
  const { kind, rootRef } = recordOf(scope)
  if (!['built-in', 'installed', 'project', 'all'].includes(kind as string)) {
    return refuse('invalid-scope', 'A recognised skill discovery scope is required.')
  }
  const request = { scope: kind, rootRef: idOf(rootRef) || null, maxFiles: mostFiles, noExecute: true }
  const answer = await call(adapters, 'listSkillManifests', request)
  if (!answer.ok) return answer
  const { items } = recordOf(answer.data)
  // The limit was already part of the request, but the answer is measured again rather than relied
  // upon.
  if (!Array.isArray(items) || items.length > mostFiles) {
    return refuse('invalid-discovery-result', 'The skill discovery result is invalid or too large.')
  }
  const valid = validManifests(items, 'invalid-manifest')
  return valid.ok ? pass('discovered', { items: valid.data }) : valid
}

/** Words in the name count three times. */
export function rankSkillDiscoveryR5(query: unknown, skills: unknown): Result {
  const words = text(query, 300).toLowerCase().split(/\s+/).filter(Boolean)
  if (words.length === 0 || !Array.isArray(skills) || skills.length > mostFiles) {
    return refuse('invalid-query', 'A search phrase and a bounded skill list are required.')
  }
  // Entries without a valid name or any hit are dropped. The highest score comes first, and equal
  // scores are ordered by name.
  const items = skills
    .map((skill) => {
      const name = skillName(recordOf(skill).name)
      const description = text(recordOf(skill).description, 1000)
      const described = `${name} ${description.toLowerCase()}`
      // Matches parts of words, and a name hit isn't counted again for the description. For "pdf
      // tools", a skill pdf-reader described as "Tools for PDF files" scores 3 + 1 = 4.
      const worth = (word: string) => (name.includes(word) ? 3 : Number(described.includes(word)))
      return { name, score: words.reduce((sum, word) => sum + worth(word), 0), description: text(description, 240) }
    })
    .filter(({ name, score }) => name && score > 0)
    .sort((one, other) => other.score - one.score || Number(one.name > other.name) - Number(one.name < other.name))
  return pass('ranked', { items: items.slice(0, 30) })
}
