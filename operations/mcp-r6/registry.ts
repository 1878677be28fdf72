/*
 * Finds, formats, installs, loads and records skills through the R5 operations of the `om16` part,
 * and keeps or refines the outcome through adapters of its own. Discovery comes before loading,
 * installing and proposing, since its data goes into those later steps or their results. Each R5
 * answer is checked and returned as it is when it failed. Template parsing is the exception: it
 * works on the given text alone and asks no adapter.
 */
import { textFrom } from '#operations/kit/read'
import {
  call,
  callR5,
  isApproved,
  missing,
  type Operation,
  operations,
  type Result,
  refuse,
  result,
  safeName,
  text,
} from '#operations/mcp-r6/frame'
import { recordOf } from '#rules/record'

/** Found, put into form, installed and kept: the last two each after a yes of their own. */
const createGuidedSkillRegistryR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // Required from the start, because formatting is the first step; without it not even discovery
  // runs.
  if (!input.formatRequest) return missing('', 'Supply the format request that skillFormatR5 needs.')
  const formatted = await callR5('skillFormatR5', input.formatRequest, adapters, 'om16')
  if (!formatted.ok) return formatted
  // A discovery request may be absent: `callR5` makes an empty record of it.
  const discovered = await callR5('discoverSkillsR5', input.discoveryRequest, adapters, 'om16')
  if (!discovered.ok) return discovered
  let installed: Result | null = null
  if (input.installRequest) {
    // Checked between discovery and install. The refusal hands over both results so far, so the
    // user can see what there is to approve.
    if (!isApproved(input.userApproved, input.approvalReceipt)) {
      const reason = 'Installing a skill requires explicit user approval and a verified approval receipt.'
      return refuse('approval-required', reason, { formatted: formatted.data, discoveredSkills: discovered.data })
    }
    installed = await callR5('installSkillByNameR5', input.installRequest, adapters, 'om16')
    // A failed install ends here, so no registry is saved that names a skill which isn't there.
    if (!installed.ok) return installed
  }
  const registry = {
    formattedSkillResult: formatted.data,
    discoveredSkills: discovered.data,
    installResult: installed?.data ?? null,
    registryScope: text(input.registryScope, 100) || 'guided-workflows',
  }
  // `persisted` speaks of the registry alone: it is false here even when the install above has
  // gone through.
  const preview = { ...registry, persisted: false, executeSkillSource: false }
  if (input.persistRegistry !== true) {
    return result(true, 'preview', preview, 'The guided-workflow registry was prepared for review and was not saved.')
  }
  // Reads two fields of its own. An approval with receipt 'r' for the install doesn't cover
  // saving; `registryUserApproved` and `registryApprovalReceipt` are needed as well.
  if (!isApproved(input.registryUserApproved, input.registryApprovalReceipt)) {
    const reason =
      'Saving the guided-workflow registry requires separate explicit user approval and a verified approval receipt.'
    return refuse('approval-required', reason, preview)
  }
  const registryApprovalReceipt = text(input.registryApprovalReceipt, 180)
  // The registry goes in as `fixed` and so past the limits of the copy; a long list of skills
  // would otherwise be saved cut short.
  const fixed = { ...registry, registryApprovalReceipt, executeSkillSource: false }
  const absent = 'No verified persistent guided-skill registry/store exists.'
  const saved = await call(adapters, 'commitGuidedSkillRegistry', {}, fixed, absent)
  if (!saved.ok) return saved
  const reason = 'The guided-workflow registry was saved by the verified adapter.'
  return result(true, 'saved', { registry: saved.data, persisted: true }, reason)
}

/** What skills there are comes first; the text of one only when it is needed. */
const progressiveSkillLoadingR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const discovered = await callR5('discoverSkillsR5', input.discoveryRequest, adapters, 'om16')
  if (!discovered.ok) return discovered
  // null means that no formatting was asked for, which is no failure; the next line stops just on
  // a real refusal.
  const formatted = input.formatRequest ? await callR5('skillFormatR5', input.formatRequest, adapters, 'om16') : null
  if (formatted && !formatted.ok) return formatted
  const formattedSkill = formatted?.data ?? null
  // Without the literal true the loader is not called at all, and the answer says so in
  // `fullContentLoaded`.
  if (input.loadFullSkill !== true) {
    const data = { skills: discovered.data, formatted: formattedSkill, fullContentLoaded: false }
    return result(true, 'metadata-only', data, 'Full skill content was not loaded.')
  }
  // Checked late on purpose of use: the metadata answer above needs no skill name, loading does.
  const skillName = safeName(input.skillName)
  if (!skillName) return refuse('invalid-request', 'A skill name is required for on-demand loading.')
  const payload = { skillName, discoveredMetadata: discovered.data, formattedSkill }
  const fixed = { loadOnlyRequestedSkill: true, executeSkillSource: false }
  return call(adapters, 'loadSkillContentOnDemand', payload, fixed, 'No verified on-demand skill-file loader exists.')
}

const recordSkillInvocationR6: Operation = async (given, adapters) => {
  const { skillName: told, invocationId, runRef, outcome } = recordOf(given)
  // The one field that must be there. The others may end up as '' and are still recorded.
  const skillName = safeName(told)
  if (!skillName) return refuse('invalid-request', 'A valid skill name is required.')
  const record = {
    skillName,
    invocationId: text(invocationId, 180),
    runRef: text(runRef, 180),
    outcome: text(outcome, 40),
  }
  const absent = 'No durable append-only skill-invocation store is available.'
  return call(adapters, 'appendSkillInvocationRecord', record, { appendOnly: true }, absent)
}

/** Which template a skill names in its head. */
export function parseSkillTemplateFrontmatterR6(source: unknown): Result {
  const document = textFrom(source)
  // Measured on the whole document, not on its head; exactly 24 000 characters still pass.
  if (!document || document.length > 24_000) {
    return refuse('invalid-source', 'The skill document is empty or exceeds the size limit.')
  }
  // The opening fence must be the very first thing in the text, and the block ends at the first
  // line that starts with `---` and has nothing after it. With no match the empty list leaves
  // `block` undefined.
  const [, block] = /^---\s*?\r?\n([\s\S]*?)\r?\n---(?:\r?\n|$)/.exec(document) ?? []
  if (block === undefined) return refuse('invalid-frontmatter', 'A delimited frontmatter block is required.')
  // `[^\S\n]` is white space without the line feed, so the match stays on one line: 'template:'
  // followed by 'template: b' gives '' and not 'b'.
  const [, value = ''] = /^[^\S\n]*template[^\S\n]*:(.*)$/m.exec(block) ?? []
  // Trimmed first, so that the quotes stand at the ends. For " 'report'" this leaves 'report' with
  // the quotes, then the bare word.
  const template = text(value.trim().replace(/^['"]/, '').replace(/['"]$/, ''), 160)
  return template
    ? result(true, 'parsed', { template, executable: false })
    : refuse('template-field-missing', 'The frontmatter has no non-empty template field.')
}

/** Proposals over the skills that are there; nothing is changed by them. */
const propose =
  (adapter: string, field: string, from: string, fixed: object, absent: string): Operation =>
  async (given, adapters) => {
    const input = recordOf(given)
    const discovered = await callR5('discoverSkillsR5', input.discoveryRequest, adapters, 'om16')
    if (!discovered.ok) return discovered
    // `from` is the field in the caller's input, `field` the one the adapter sees:
    // `curateSkillsR6` reads `curationRequest` and sends it as `request`.
    const payload = { discoveredSkills: discovered.data, [field]: input[from] ?? {} }
    return call(adapters, adapter, payload, fixed, absent)
  }

/**
 * `parseSkillTemplateFrontmatterR6` is added outside `operations`, as it returns its Result
 * directly instead of through a promise.
 */
export const registry = {
  ...operations({
    createGuidedSkillRegistryR6,
    progressiveSkillLoadingR6,
    recordSkillInvocationR6,
    parseSkillTriggerPhrasesR6: (input, adapters) => {
      const fixed = { parseOnly: true, executeSkillSource: false }
      const absent = 'The accepted trigger-phrase grammar for skill descriptions is not supplied.'
      return call(adapters, 'parseSkillTriggerPhrases', { request: input ?? {} }, fixed, absent)
    },
    proposeSkillLibraryRefinementR6: propose(
      'proposeSkillLibraryRefinement',
      'refinementRequest',
      'refinementRequest',
      { readOnly: true, commitChanges: false },
      'No verified skill-refinement proposal adapter exists.',
    ),
    curateSkillsR6: propose(
      'curateSkills',
      'request',
      'curationRequest',
      { proposalOnly: true, install: false },
      'No verified skill-curation adapter exists.',
    ),
  }),
  parseSkillTemplateFrontmatterR6,
}
