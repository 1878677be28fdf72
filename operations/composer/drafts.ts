/*
 * Prepares message drafts and what goes into them: mentions, menus, pasted or imported text,
 * exports, and the send itself. Operations that need an adapter check their input first, then
 * call, and hand a failed answer back unchanged instead of going on. The counting, limit, paste
 * and accessibility functions work from their input alone. Drafts and documents travel whole or
 * are refused as too long, while lists for menus are cut to a fixed number.
 */
import {
  call,
  check,
  clean,
  cloneList,
  edit,
  entire,
  invalid,
  isTooLong,
  longestText,
  missing,
  type Operation,
  opaqueId,
  type Result,
  ready,
  refuse,
  row,
  tooLong,
} from '#operations/composer/frame'
import { adapterOf, siblingOf } from '#operations/kit/adapters'
import { numberFrom, textFrom } from '#operations/kit/read'
import { eachOf } from '#operations/kit/row'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

const buildVaultServiceMentionPickerR10: Operation = async (given, adapters) => {
  const tools = siblingOf(adapters, 'mcpCoreR5', McpCoreR5)
  const names = ['browseMcpServersR5', 'filterMcpToolsTakeR5', 'prefixMcpToolNamesR5'] as const
  // These functions travel in `extra`, beside the request and not in it, so the payload stays
  // plain data.
  const extra = { mcpCoreR5: eachOf(names, (name) => adapterOf(tools, name)) }
  const asked = { query: clean(recordOf(given).query, 160), limit: 50, credentialsIncluded: false }
  const found = await call(adapters, 'listVaultServices', asked, check('the vault service registry'), { extra })
  if (!found.ok) return found
  const { services, items } = recordOf(found.data)
  // `items` is read only when `services` is absent or otherwise falsy. An empty `services` list is
  // truthy, so it stays and gives a ready result with no options.
  const listed = services || items
  // An answer of another shape is reported as missing; taken as an empty list it would look like a
  // vault without services.
  if (!Array.isArray(listed)) return missing('verified vault service registry result', 'NEEDS-BUILDER-CHECK')
  // Cut first and filtered afterwards, so entries with unusable ids take up places: 50 services
  // with 3 such ids give 47 options.
  const options = listed
    .slice(0, 50)
    .map(recordOf)
    .filter(({ id }) => opaqueId(id))
    .map(({ id, label, name }) => ({
      id: opaqueId(id),
      label: clean(label || name, 100),
      kind: 'vault-service',
      previewAvailable: true,
    }))
  const mcpClientMethods = ['browseMcpServersR5', 'filterMcpToolsTakeR5']
  return ready('mention-options-ready', { options, mcpClientMethods, selectedServiceRequiresToolFiltering: true })
}

/** What a widget wrote is sent only after the user's yes, and then just that. */
const prepareProgrammaticComposerDraftAndSendR10: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const text = textFrom(input.text)
  if (isTooLong(text)) return tooLong()
  if (!entire(text)) return invalid('A non-empty draft is required.')
  // Only the value true counts. Text that is too long or empty has been refused by now, and the
  // refusal here states that nothing was prepared or sent.
  if (input.confirmedByUser !== true) {
    const reason = 'The user must explicitly confirm before a programmatic send.'
    return refuse('approval-required', reason, { draftPrepared: false, sent: false })
  }
  // Both are looked up before the first call. Otherwise a missing sender would be noticed only
  // after the user's draft had been changed.
  if (!adapterOf(adapters, 'setComposerDraft') || !adapterOf(adapters, 'sendComposerMessage')) {
    return missing('composer draft and chat send adapters', 'NEEDS-BUILDER-CHECK')
  }
  const source = 'programmatic-widget'
  const draft = { text, source, replaceExisting: input.replaceExisting === true }
  const prepared = await call(adapters, 'setComposerDraft', draft, undefined, { whole: true })
  // A draft that could not be set must not be sent.
  if (!prepared.ok) return prepared
  const draftId = recordOf(prepared.data).draftId ?? null
  // `text` is the input's own, not what the draft adapter answered, so the message is the one the
  // yes was given for. `draftId` is null when the adapter named none.
  const order = { draftId, text, confirmedByUser: true, source }
  return call(adapters, 'sendComposerMessage', order, undefined, { whole: true })
}

const unfurlComposerPastedUrlR10: Operation = async (given, adapters) => {
  const url = clean(recordOf(given).url, 2048)
  if (!/^https:\/\//i.test(url)) return invalid('Only an HTTPS URL can be previewed.')
  if (!adapterOf(adapters, 'toolFetchText')) {
    return missing('trusted relay-mediated toolFetchText', 'NEEDS-BUILDER-CHECK')
  }
  const request = { url, maxChars: 6000, source: 'composer-preview', neverDirectFetch: true }
  const page = await call(adapters, 'toolFetchText', request)
  // Two steps that can each fail: the text is fetched, then the preview goes to the editor as a
  // command of its own. A failed fetch is returned as it is and the editor is left alone.
  return page.ok ? edit('url-auto-embed', { url, preview: page.data, previewOnly: true }, adapters) : page
}

const buildProjectContextMentionR10: Operation = async (given, adapters) => {
  const projectId = opaqueId(recordOf(given).projectId)
  if (!projectId) return invalid('A selected project id is required.')
  // The caller may name the fields, but `secretsAllowed` is fixed here.
  const request = { projectId, requestedFields: cloneList(recordOf(given).fields, 30), secretsAllowed: false }
  const found = await call(adapters, 'getProjectContext', request, 'NEEDS-BUILDER-CHECK', { whole: true })
  if (!found.ok) return found
  const mention = { projectId, context: found.data, insertAsStructuredMention: true }
  // Not copied again: a copy would end sooner.
  return { ok: true, status: 'project-context-mention-ready', data: mention, reason: '' }
}

/** An emoji is one character, and what stands between blanks is a word. */
export function countComposerWordsCharactersR10(given?: unknown): Result {
  // Splitting ' two words ' leaves an empty string at each end, which `filter(Boolean)` removes,
  // so 2 words remain. Spreading a string goes by code points: '😀' gives 1, where `length` would
  // give 2.
  const text = textFrom(recordOf(given).text)
  return ready('counted', {
    words: text.split(/\s+/).filter(Boolean).length,
    characters: [...text].length,
    charactersWithoutWhitespace: [...text.replace(/\s/g, '')].length,
  })
}

export function evaluateComposerLengthLimitsR10(given?: unknown): Result {
  const { characters: told, softLimit: soft, hardLimit: hard } = recordOf(given)
  // null is turned into 0 by its own case. Any other value goes through `numberFrom`, and whatever
  // is not finite afterwards is refused below.
  const [characters, softLimit, hardLimit] = [told, soft, hard].map((value) =>
    value === null ? 0 : numberFrom(value),
  ) as [number, number, number]
  const areNumbers = [characters, softLimit, hardLimit].every(Number.isFinite)
  // The soft limit may equal the hard one but not lie above it: 600 with a hard limit of 500 is
  // refused.
  if (!areNumbers || softLimit < 0 || hardLimit < softLimit) {
    return invalid('Valid character, soft and hard limits are required.')
  }
  // Reaching a limit is not exceeding it. With 500 characters, a soft limit of 400 and a hard one
  // of 500, only the soft one is exceeded and `allowSend` stays true.
  const [hardExceeded, softExceeded] = [characters > hardLimit, characters > softLimit]
  // The hard limit is asked first, because whatever exceeds it exceeds the soft one as well.
  const status = hardExceeded ? 'hard-limit-exceeded' : softExceeded ? 'soft-limit-exceeded' : 'within-limit'
  return ready(status, { characters, softLimit, hardLimit, hardExceeded, softExceeded, allowSend: !hardExceeded })
}

export function setComposerPasteModeR10(given?: unknown): Result {
  // There is no default: a missing mode is refused like an unknown one.
  const mode = clean(recordOf(given).mode, 24)
  return mode === 'plain' || mode === 'rich'
    ? ready('paste-mode-ready', { mode, preserveUnsafeHtml: false })
    : invalid('Paste mode must be plain or rich.')
}

/** How much was pasted; never what. */
export function buildComposerPasteDiagnosticsR10(given?: unknown): Result {
  const { text, htmlLength, items } = recordOf(given)
  // Markup takes more room than the text it holds, so HTML gets four times the allowance.
  const most = { text: longestText, html: 4 * longestText, items: 100 }
  const size = { text: textFrom(text).length, html: numberFrom(htmlLength) || 0, items: listOf(items).length }
  const overLimit = size.text > most.text || size.html > most.html || size.items > most.items
  // The counts stop at the limits, so they are not the true size once `overLimit` is set: 30,000
  // characters are reported as 24,000. `truncatedForInspection` follows the text alone; too many
  // items set only `overLimit`.
  return ready(overLimit ? 'paste-bounded' : 'paste-diagnostics-ready', {
    textCharacters: Math.min(size.text, most.text),
    htmlCharacters: Math.min(Math.max(0, size.html), most.html),
    itemCount: Math.min(size.items, most.items),
    overLimit,
    truncatedForInspection: size.text > most.text,
    rawHtmlReturned: false,
  })
}

export function buildAccessibleComposerRegionR10(given?: unknown): Result {
  const { label, helpId } = recordOf(given)
  // The label falls back to a general one when none is given. An empty `helpId` becomes null, so
  // the region does not point at an element without a name.
  return ready('accessibility-descriptor-ready', {
    role: 'textbox',
    ariaLabel: clean(label || 'Message editor', 120),
    ariaMultiline: true,
    ariaDescribedBy: clean(helpId, 100) || null,
    keyboardInstructionsAvailable: true,
    focusReturnRequired: true,
  })
}

/** A text that is converted or taken in. */
const textRow = (adapter: string, field: string, needs: string, terms: object, note: string): Operation =>
  row({
    adapter,
    note,
    whole: true,
    // The same field name is read and sent, 'html' or 'markdown', so the adapter must expect it
    // under that name. `entire` only decides whether there is a text; what goes on is the text
    // itself.
    read: (input) => {
      const text = textFrom(input[field])
      if (isTooLong(text)) return tooLong()
      return entire(text) ? { [field]: text, ...terms } : invalid(needs)
    },
  })

/** The same for a draft as the editor keeps it. */
const documentRow = (adapter: string, terms: (input: Record<string, unknown>) => object, note: string): Operation =>
  row({
    adapter,
    note,
    whole: true,
    // `terms` is a function here, unlike in `textRow`, because the export takes its file name from
    // the input. The document is handed on as it is, without a copy made here.
    read: (input) => {
      const { document } = input
      if (!isPlainRecord(document)) return invalid('A structured composer document is required.')
      return isTooLong(document) ? tooLong() : { document, ...terms(input) }
    },
  })

/**
 * An adapter's name cannot be worked out from the key: `serialiseComposerDraftJsonR10` calls
 * `serialiseComposerDocument`. Both are fixed strings that the callers and the adapters depend on.
 */
export const drafts = {
  buildVaultServiceMentionPickerR10,
  buildComposerEntityMentionPreviewR10: row({
    adapter: 'previewComposerEntityMention',
    note: 'the entity source and the preview renderer',
    // Without a usable id the preview could not be tied to one entity, so the input is refused.
    // The entity is then passed on with all its fields.
    read: ({ entity }) =>
      isPlainRecord(entity) && opaqueId(entity.id)
        ? { entity, hoverOnly: true, mutateDraft: false }
        : invalid('A selected entity with a stable id is required.'),
  }),
  buildComposerToolMenuR10: row({
    adapter: 'buildComposerToolMenu',
    note: 'the tool catalogue and the per-turn state',
    // Both lists are cut separately, so an id may be kept whose tool stood beyond the first 100.
    read: ({ tools, selectedIds }) => ({
      tools: listOf(tools).slice(0, 100),
      selectedIds: listOf(selectedIds).slice(0, 100),
      perTurnOnly: true,
    }),
  }),
  buildSlashCommandStateMenuR10: row({
    adapter: 'buildSlashCommandStateMenu',
    note: 'the slash-command grammar and the source of live state',
    read: ({ query, chatState, commands }) => ({
      query: clean(query, 100),
      chatState,
      commandCatalogue: listOf(commands).slice(0, 200),
    }),
  }),
  manageSavedPromptRecipesR10: row({
    adapter: 'manageSavedPromptRecipes',
    note: 'the recipe store and the recipe schema',
    whole: true,
    // `recipe` and `variables` are passed on unread; checking their shape is left to the adapter.
    read: ({ action, name, recipe, variables }) => ({
      action: clean(action, 24),
      name: clean(name, 80),
      recipe,
      variables,
      requireExplicitSave: true,
    }),
  }),
  prepareProgrammaticComposerDraftAndSendR10,
  unfurlComposerPastedUrlR10,
  buildProjectContextMentionR10,
  setComposerPasteModeR10,
  convertPastedHtmlToStructuredTextR10: textRow(
    'convertPastedHtmlToStructuredText',
    'html',
    'Pasted HTML is required.',
    { allowScripts: false, allowEventAttributes: false, allowExternalStyles: false },
    'the conversion allow-list and the node schema',
  ),
  buildComposerPasteDiagnosticsR10,
  serialiseComposerDraftJsonR10: documentRow(
    'serialiseComposerDocument',
    () => ({ maxBytes: 1_000_000, excludeRuntimeState: true }),
    'the structured document schema',
  ),
  exportComposerDraftMarkdownR10: documentRow(
    'exportComposerDocumentMarkdown',
    ({ filename }) => ({ filename: clean(filename || 'draft.md', 120), noExternalFetch: true }),
    'the Markdown serialiser and the download adapter',
  ),
  importMarkdownIntoComposerR10: textRow(
    'importMarkdownIntoComposer',
    'markdown',
    'Markdown content is required.',
    { scriptsAllowed: false, preserveLinksAsTextUntilValidated: true },
    'the importer of the editor and the file picker',
  ),
  countComposerWordsCharactersR10,
  evaluateComposerLengthLimitsR10,
  buildAccessibleComposerRegionR10,
}
