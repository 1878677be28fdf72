/*
 * Reads, writes and checks the text of skills and the arguments meant for them. Documents go
 * through parseSkillFrontMatterR5 first, and its refusal is returned unchanged, so a caller sees
 * the parser's own status. Linting goes on to the manifest check and then to the patterns in
 * faults, stopping at the first stage that refuses. Schema validation is left to an adapter, whose
 * verdict becomes a Result here.
 */
import { ask } from '#operations/kit/adapters'
import { holdsLongText } from '#operations/kit/copy'
import { textFrom } from '#operations/kit/read'
import {
  type Adapters,
  clone,
  longestText,
  pass,
  type Result,
  refuse,
  schemaCheckOf,
  skillName,
  text,
} from '#operations/mcp-r5/frame'
import { handedOn } from '#operations/mcp-r5/server'
import { parseSkillFrontMatterR5, validateSkillManifestR5 } from '#operations/mcp-r5/skills'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

export function parseSkillCommandDocumentR5(source: unknown): Result {
  const parsed = parseSkillFrontMatterR5(source)
  if (!parsed.ok) return parsed
  const { metadata, body } = parsed.data
  // The front matter may hold a list here; String joins it with commas, and a missing field
  // becomes an empty string.
  const description = text(String(metadata.description ?? ''), 1000)
  if (!description || !body) {
    return refuse('invalid-command-document', 'A command document needs a description and a body.')
  }
  // Only the bare form counts: "{{query}} {{limit}} {{query}}" gives query and limit, in order of
  // first appearance, while "{{ query }}" with spaces gives nothing. Names beyond the fiftieth are
  // dropped without a refusal.
  const named = Array.from(body.matchAll(/\{\{([A-Za-z]\w*)\}\}/g), ([, name]) => name)
  return pass('parsed', { description, body, placeholders: [...new Set(named)].slice(0, 50) })
}

export async function validateSkillArgumentsR5(given: unknown, schema: unknown, adapters?: Adapters): Promise<Result> {
  if (!isPlainRecord(given) || !isPlainRecord(schema) || schema.type !== 'object') {
    return refuse('invalid-arguments', 'An object of arguments and an object schema are required.')
  }
  if (holdsLongText(given, longestText)) return refuse('invalid-arguments', 'The skill arguments are too long.')
  return ask<Result>(
    schemaCheckOf(adapters),
    [given, schema],
    (verdict) => {
      // Only a literal true passes. A literal false blames the arguments; anything else, such as a
      // verdict without the field, is reported as a failure of the validation itself.
      const { valid, issues } = recordOf(verdict)
      if (valid === true) return pass('valid', { arguments: clone(given) })
      const status = valid === false ? 'invalid-arguments' : 'validation-failed'
      const data = { issues: listOf(issues).slice(0, 100) }
      return refuse(status, 'The skill arguments did not pass schema validation.', data)
    },
    () => refuse('validation-failed', 'The skill arguments could not be validated.'),
  )
}

export function buildSkillAuthoringTemplateR5(given: unknown, about: unknown): Result {
  const name = skillName(given)
  const description = text(about, 500)
  if (!name || !description) {
    return refuse('invalid-template-input', 'A safe skill name and description are required.')
  }
  // JSON.stringify turns a line break in the description into \n, which keeps the field on one
  // line as the line-by-line parser needs. The bare permissions field is read back as an empty
  // list, so the manifest check finds nothing that requires approval.
  const source = `---
name: ${name}
description: ${JSON.stringify(description)}
version: 1.0.0
entry: SKILL.md
permissions:
---

# ${name}

${description}

## Instructions

Describe the task, required inputs and expected output. Do not include credentials or private keys.

## Arguments

Use explicit placeholders such as {{query}} and declare their schema separately.`
  return pass('template-ready', { fileName: 'SKILL.md', source })
}

/**
 * The patterns carry no g flag, so test() keeps no position between calls; with one, results would
 * depend on the source tested before. A quoted credential counts from six characters on, and a
 * shell command only at the start of a line, after optional blanks. "{{query}}" passes, "{{user
 * name}}" is reported.
 */
const faults: readonly (readonly [kind: string, holds: RegExp, message: string])[] = [
  ['dynamic-execution', /\b(?:eval|new\s+Function|importScripts)\s*\(/i, 'Dynamic code execution must not be used.'],
  [
    'embedded-secret',
    /\b(?:api[-_]?key|(?:access|refresh)[-_]?token|password|private[-_]?key)\s*[:=]\s*['"][^'"]{6,}/i,
    'Remove credentials from the skill source.',
  ],
  [
    'shell-instruction',
    /^[^\S\n]*(?:curl|wget|powershell|bash|sh)\b/im,
    'Shell execution requires a separately reviewed capability and runtime.',
  ],
  ['invalid-placeholder', /\{\{(?![A-Za-z]\w*\}\})[^}]+\}\}/, 'Use simple named placeholders only.'],
]

/** Reads a skill and never runs any of it. */
export function lintSkillSourceR5(given: unknown, manifest?: unknown): Result {
  const source = textFrom(given)
  if (!source || source.length > longestText) {
    return refuse('invalid-source', 'The skill source is empty or too large.')
  }
  const parsed = parseSkillFrontMatterR5(source)
  if (!parsed.ok) return parsed
  const { metadata, body } = parsed.data
  // Fields of the given manifest win over front-matter fields of the same name: with version 1.0.0
  // in the document and 2.0.0 in the manifest, 2.0.0 is checked.
  const valid = validateSkillManifestR5({ ...metadata, ...recordOf(manifest) })
  if (!valid.ok) return valid
  // Each kind is reported once, however often its pattern occurs in the body.
  const issues = faults.filter(([, holds]) => holds.test(body)).map(([kind, , message]) => ({ kind, message }))
  if (issues.length > 0) {
    const reason = 'The skill source needs changes before it can be reviewed for installation.'
    return refuse('lint-failed', reason, { issues })
  }
  return pass('lint-passed', { name: valid.data.name, sourceLength: source.length, evaluated: false })
}

export const skillFeatures = handedOn([
  'skillFormatR5',
  'discoverSkillsR5',
  'installSkillByNameR5',
  'installSkillByUrlOrFolderR5',
  'installSkillInChatR5',
  'hotReloadSkillR5',
  'displaySkillLicenceR5',
  'resolveSkillTierR5',
  'installFixCiSkillR5',
  'installAddressReviewCommentsSkillR5',
  'installSecuritySkillsPackR5',
  'installDeploySkillsPackR5',
  'installNotionSkillsPackR5',
  'installErrorTrackingSkillR5',
  'installLiveDocsRoutingSkillR5',
  'installCliCreatorSkillR5',
  'installNotebookSkillR5',
  'prepareSkillAuthoringHelperR5',
  'setSkillEnabledByPathR5',
])
