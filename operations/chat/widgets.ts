/*
 * Checks and shapes what passes between a chat and the widgets in it: form answers, state updates,
 * actions, polls, diagrams and images. The plain functions answer with a result or a refusal and
 * store nothing themselves, while the entries made with row or storeRow name an adapter for the
 * work. Forms from an MCP server go to the MCP library instead. State updates are numbered, and
 * the same test of revisions guards both the diff made in memory and the action that comes from
 * the server. Opening links, sending follow-ups, dispatching actions and unlocking a response call
 * for a direct user action.
 */
import {
  byUser,
  clean,
  cloneAll,
  entire,
  fits,
  id,
  missing,
  type Operation,
  orEmpty,
  type Result,
  ready,
  refuse,
  row,
  short,
  storeRow,
} from '#operations/chat/frame'
import { siblingOf } from '#operations/kit/adapters'
import { publicAddress } from '#operations/kit/address'
import { numberFrom } from '#operations/kit/read'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import { isRecord, listOf, recordOf } from '#rules/record'

/** What an MCP server asks of the user, and what they answer. */
const submitMcpFormElicitationR9: Operation = async (given, adapters) => {
  const { form, answers, action, chatId } = recordOf(cloneAll(recordOf(given)))
  if (!isRecord(form)) return refuse('invalid-form', 'An MCP elicitation form object is required.')
  // Answers matter only on submit. A form that is being presented has none yet and must not be
  // refused for it.
  if (action === 'submit' && !isRecord(answers)) {
    return refuse('invalid-answers', 'Form answers must be a structured object.')
  }
  const library = siblingOf(adapters, 'mcpCoreR5', McpCoreR5)
  // The MCP library gets the adapters under mcpAdapters, not the whole chat set.
  const own = recordOf(recordOf(adapters).mcpAdapters)
  const flag = { credentialValuesIncluded: false }
  // The action is compared exactly. Anything but present or submit falls through to the refusal at
  // the end, after the form itself has been checked.
  if (action === 'present') return library.askUserFromMcpToolR5({ form, chatId: id(chatId), ...flag }, own)
  if (action === 'submit') return library.mcpElicitationR5({ form, answers, ...flag }, own)
  return refuse('invalid-action', 'Choose present or submit for an MCP form.')
}

/** What is wrong with one answer, for a person to read. */
function faultsOf(name: string, field: Record<string, unknown>, answer: unknown): string[] {
  const type = clean(field.type, 24)
  // The empty string is not missing in this sense. It fails a required field, but it also goes
  // through the type checks below.
  const isMissing = answer === undefined || answer === null
  // All the checks run, so one answer can earn two sentences: an empty string in a required number
  // field is both required and not a finite number. An optional field left out earns none. Nothing
  // is converted, so the text "5" is no number, and a choice must equal one of its options
  // exactly. A choice field without a list of options is not checked against anything.
  const checks: readonly (readonly [boolean, string])[] = [
    [field.required === true && (isMissing || answer === ''), `${name} is required.`],
    [!isMissing && type === 'boolean' && typeof answer !== 'boolean', `${name} must be true or false.`],
    [!isMissing && type === 'number' && !Number.isFinite(answer), `${name} must be a finite number.`],
    [
      !isMissing && type === 'choice' && Array.isArray(field.options) && !field.options.includes(answer),
      `${name} is not an available choice.`,
    ],
  ]
  return checks.flatMap(([isWrong, sentence]) => (isWrong ? [sentence] : []))
}

export function validateWidgetFormR9(given?: unknown): Result {
  const { schema, answers } = recordOf(given)
  const { fields } = recordOf(schema)
  // The limit of 100 fields bounds the loop below. A form with no fields at all is allowed, and
  // then any answer is an unknown field.
  if (!Array.isArray(fields) || fields.length > 100 || !isRecord(answers)) {
    return refuse('invalid-widget-form', 'A bounded form schema and answer object are required.')
  }
  const errors: string[] = []
  const names = new Set<string>()
  for (const field of fields) {
    // recordOf lets the name be read before it is known whether the field is a record at all; the
    // next line reports it if it is not.
    const name = clean(recordOf(field).name, 100)
    if (!isRecord(field)) errors.push('Invalid field definition.')
    else if (!/^[A-Za-z][\w.-]*$/.test(name) || names.has(name)) errors.push('Invalid or duplicate field name.')
    else {
      // A name is entered only once it is well formed and new. An answer to a badly defined field
      // is therefore reported twice, for the definition and as an unknown field.
      names.add(name)
      // The own-property test matters because a name such as constructor fits the pattern. A plain
      // read would find the inherited member and take it for an answer.
      errors.push(...faultsOf(name, field, Object.hasOwn(answers, name) ? answers[name] : undefined))
    }
  }
  // This has to wait until the loop has gathered all the names, or answers to later fields would
  // look unknown.
  for (const name of Object.keys(answers)) if (!names.has(name)) errors.push(`Unknown field: ${clean(name, 80)}`)
  // Every error counts for the verdict, though no more than 40 are sent back.
  return errors.length === 0
    ? ready('valid', { answers: cloneAll(answers) })
    : refuse('validation-failed', 'The widget form needs correcting.', { errors: errors.slice(0, 40) })
}

/** One step of a widget's state: it follows the last one and touches only what it may, or nothing changes. */
export function applyWidgetStreamDiffR9(given?: unknown): Result {
  const { current, patch, baseRevision, revision, allowedKeys } = recordOf(given)
  if (!isRecord(current) || !isRecord(patch)) {
    return refuse('invalid-widget-diff', 'A widget state and a structured patch are required.')
  }
  const [base, next] = [numberFrom(baseRevision), numberFrom(revision)]
  // The patch must build on the very state it is applied to. With the current revision at 4, a
  // base of 4 and a revision of 5 pass; a base of 3 is stale, and a revision of 6 skips a step.
  if (!isNext(base, next) || base < 0 || numberFrom(current.revision) !== base) {
    return refuse('revision-conflict', 'The widget update is stale or skips a revision.')
  }
  const allowed = listOf(allowedKeys).map(short(100))
  // An empty list does not mean that everything is allowed. Without named keys no patch is
  // applied.
  if (allowed.length === 0) return missing('explicit widget state key allow-list')
  // One key outside the list refuses the whole patch, so the state is never changed by half.
  if (!Object.keys(patch).every((name) => allowed.includes(name))) {
    return refuse('unapproved-widget-key', 'The patch contains a field outside the widget allow-list.')
  }
  const changed = Object.entries(patch).map(([name, value]) => [name, cloneAll(value)])
  // The order of the spreads carries the rules. Patch values replace whole top-level values and
  // are not merged into them: { a: { y: 2 } } over { a: { x: 1 } } leaves only y. The revision
  // comes last, so a patch cannot set its own number even if that key is allowed.
  const state = { ...recordOf(cloneAll(current)), ...Object.fromEntries(changed), revision: next }
  // The new state exists only in this result. The caller has to keep it, or the next diff will
  // meet the old revision.
  return ready('diff-applied-in-memory', { state, persisted: false })
}

/**
 * NaN and fractions fail the integer tests. At the largest safe integer there is no valid next
 * one, so the update is refused and the count cannot stick. As a const this can be called only
 * once the module has run past it; the uses above it sit inside a function body.
 */
const isNext = (base: number, next: number): boolean =>
  Number.isSafeInteger(base) && Number.isSafeInteger(next) && next === base + 1

export function buildWidgetCopyTextR9(given?: unknown): Result {
  const text = entire(recordOf(given).text)
  return text
    ? ready('copy-ready', { text, clipboardAdapterRequired: true })
    : refuse('empty-copy-text', 'The widget has no copyable text.')
}

export function createChatPollR9(given?: unknown): Result {
  const { title: asked, options: offered } = recordOf(given)
  const title = clean(asked, 200)
  // Blank options go before the count and the comparison: Yes, a blank and No make a valid poll of
  // two. Options are compared as short returns them, so two that come out alike count as
  // duplicates.
  const options = listOf(offered).map(short(160)).filter(Boolean)
  if (!title || options.length < 2 || options.length > 20 || new Set(options).size < options.length) {
    return refuse('invalid-poll', 'A poll needs a title and between two and twenty unique options.')
  }
  const poll = { kind: 'poll', title, options, messageInsertAdapterRequired: true, composer: 'existing-chat-composer' }
  return ready('poll-descriptor-ready', poll)
}

/**
 * The source is tested only for being empty. Whether it is a valid diagram is left to the
 * renderer.
 */
export function createMessageDiagramEmbedR9(given?: unknown): Result {
  const source = entire(recordOf(given).source)
  const terms = { rendererAdapterRequired: true, lexicalComposerRequired: false }
  return source
    ? ready('diagram-descriptor-ready', { kind: 'diagram', source, ...terms })
    : refuse('empty-diagram', 'A diagram description or source is required.')
}

/**
 * The complete list of effects that dispatchFireAndForgetClientEffectR9 lets through. A new effect
 * needs its name here, or it is refused before the adapter is asked.
 */
const effects = ['copy-text', 'show-notice', 'focus-existing-control', 'scroll-message-into-view']

/**
 * An index that cannot be read as a number starts the carousel at 0, since NaN is falsy.
 */
const renderWidgetCarouselR9 = row({
  adapter: 'renderWidgetCarousel',
  reads: { items: (value) => value, activeIndex: (value) => numberFrom(value) || 0 },
  needs: [
    [
      ({ items }) => Array.isArray(items) && items.length <= 100,
      'invalid-carousel',
      'A bounded list of carousel items is required.',
    ],
  ],
  payload: ({ items, activeIndex }) => {
    // The outer limit keeps last at 0, not -1, for an empty list. The index is then held within
    // the list: of three items, 7 becomes 2 and -1 becomes 0.
    const last = Math.max(0, listOf(items).length - 1)
    return { items, activeIndex: Math.min(last, Math.max(0, activeIndex)) }
  },
  fixed: { accessibleLabelsRequired: true },
})

/**
 * byUser takes the input as its second argument. Where it shares a need with other tests it is
 * called by hand, with null in place of the read values, and a missing id then gives the same
 * user-gesture-required refusal as a missing gesture. A response may be locked without a gesture,
 * but not unlocked. The lock after a terminal action reads terminal from the input, where only
 * exactly true counts.
 */
export const widgets = {
  submitMcpFormElicitationR9,
  dispatchWidgetActionR9: storeRow({
    adapter: 'dispatchWidgetAction',
    reads: { widgetId: id, action: short(120), arguments: orEmpty, responseId: id },
    needs: [
      [
        ({ widgetId, action }, input) => byUser(null, input) && widgetId !== '' && action !== '',
        'user-gesture-required',
        'A widget action must come from a direct user action.',
      ],
    ],
    fixed: { policyModule: 'GuardCoreR4', approvalMustBeCheckedAtDispatch: true },
  }),
  applyServerWidgetActionR9: storeRow({
    adapter: 'applyServerWidgetAction',
    reads: { widgetId: id, baseRevision: numberFrom, revision: numberFrom, actionResult: orEmpty },
    needs: [
      [
        ({ widgetId, baseRevision, revision }) => widgetId !== '' && isNext(baseRevision, revision),
        'invalid-server-widget-action',
        'A widget id and sequential state revision are required.',
      ],
    ],
    fixed: { modelRoundTrip: false },
  }),
  lockWidgetAfterTerminalActionR9: row({
    adapter: 'lockWidgetAfterTerminalAction',
    reads: { widgetId: id, terminalActionId: id },
    needs: [
      [
        ({ widgetId }, { terminal }) => terminal === true && widgetId !== '',
        'not-terminal',
        'The widget can only be locked after a confirmed terminal action.',
      ],
    ],
    fixed: { locked: true, requireIdempotency: true },
  }),
  validateWidgetFormR9,
  prepareDeclarativeWidgetTemplateR9: storeRow({
    adapter: 'prepareDeclarativeWidgetTemplate',
    reads: { template: (value) => value, bindings: (value) => value },
    needs: [
      [
        ({ template, bindings }) =>
          clean(recordOf(template).id, 120) !== '' && Array.isArray(bindings) && bindings.length <= 100,
        'invalid-widget-template',
        'A named template and bounded binding list are required.',
      ],
    ],
    fixed: { executableCodeAllowed: false },
  }),
  applyWidgetStreamDiffR9,
  buildWidgetCopyTextR9,
  requestMidResponseClientToolR9: storeRow({
    adapter: 'requestMidResponseClientTool',
    reads: { responseId: id, callId: id, toolName: short(120), arguments: orEmpty },
    needs: [
      [
        ({ responseId, callId, toolName }) => ![responseId, callId, toolName].includes(''),
        'invalid-mid-response-tool',
        'A response, call and tool identifier are required.',
      ],
    ],
    fixed: { guardModule: 'GuardCoreR4', approvalDefault: 'deny' },
  }),
  dispatchFireAndForgetClientEffectR9: storeRow({
    adapter: 'dispatchFireAndForgetClientEffect',
    reads: { kind: short(60), payload: orEmpty },
    needs: [
      [
        ({ kind }) => effects.includes(kind),
        'effect-not-allowed',
        'The requested client effect is not on the safe effect list.',
      ],
    ],
    fixed: { noArbitraryCode: true },
  }),
  setResponseLifecycleLockR9: row({
    adapter: 'setResponseLifecycleLock',
    reads: { responseId: id, state: (value) => value, userGesture: (value) => value === true },
    needs: [
      [
        ({ responseId, state }) => responseId !== '' && (state === 'locked' || state === 'unlocked'),
        'invalid-response-lock',
        'A response id and lock state are required.',
      ],
      [
        ({ state, userGesture }) => state === 'locked' || userGesture,
        'user-gesture-required',
        'Unlocking the response UI requires a direct user action.',
      ],
    ],
  }),
  updateStreamedPartialImageR9: row({
    adapter: 'updateStreamedPartialImage',
    reads: { responseId: id, imageUrl: publicAddress, loadedBytes: numberFrom, totalBytes: numberFrom },
    needs: [
      [
        ({ responseId, imageUrl, loadedBytes, totalBytes }) =>
          responseId !== '' &&
          imageUrl !== '' &&
          loadedBytes >= 0 &&
          totalBytes > 0 &&
          totalBytes < Number.POSITIVE_INFINITY &&
          loadedBytes <= totalBytes,
        'invalid-streamed-image',
        'A safe image URL and valid progress values are required.',
      ],
    ],
    // The need above keeps the total above zero and the loaded bytes within it, so the result lies
    // between 0 and 100. For 512 of 2048 bytes it is 25. Rounding gives 100 for 299 of 300 too, so
    // compare the byte counts, not the progress, to know that the image is complete.
    payload: (image) => ({ ...image, progress: Math.round((image.loadedBytes / image.totalBytes) * 100) }),
  }),
  renderWidgetCarouselR9,
  setWidgetDisplayModeR9: row({
    adapter: 'setWidgetDisplayMode',
    reads: { widgetId: id, mode: (value) => value },
    needs: [
      [
        ({ widgetId, mode }) => widgetId !== '' && (mode === 'inline' || mode === 'expanded'),
        'invalid-widget-display-mode',
        'Choose inline or expanded for a valid widget.',
      ],
    ],
  }),
  openSanctionedWidgetExternalR9: row({
    adapter: 'openSanctionedWidgetExternal',
    reads: { url: publicAddress },
    needs: [
      [({ url }) => url !== '', 'blocked-url', 'Only a valid public HTTPS destination can be opened.'],
      [byUser, 'user-gesture-required', 'The link must be opened from a direct user action.'],
    ],
    fixed: { noopener: true, noreferrer: true, userGesture: true },
  }),
  sendWidgetChatFollowUpR9: storeRow({
    adapter: 'sendWidgetChatFollowUp',
    reads: { chatId: id, widgetId: id, message: entire },
    needs: [
      [
        ({ chatId, widgetId }, input) => byUser(null, input) && chatId !== '' && widgetId !== '',
        'user-gesture-required',
        'A widget follow-up must be sent from a direct user action.',
      ],
      fits('message'),
    ],
    fixed: { userGesture: true, sendFollowUpMessage: true },
  }),
  bindSharedWidgetSessionStateR9: storeRow({
    adapter: 'bindSharedWidgetSessionState',
    reads: { widgetId: id, sessionId: id, state: orEmpty, turnId: id },
    needs: [
      [
        ({ widgetId, sessionId }) => widgetId !== '' && sessionId !== '',
        'MISSING',
        'verified widget session identifier',
      ],
    ],
    fixed: { credentialValuesIncluded: false },
  }),
  createChatPollR9,
  createMessageDiagramEmbedR9,
}
