/*
 * Prepares token counts and weighs them against a model's context window. Counting itself is left
 * to adapters: each `row` reads the input into a payload, or refuses it, and `call` does the rest.
 * The plain functions only compute with numbers they are given and answer at once. Texts and files
 * to be counted are sent `whole`, since a shortened copy would give too low a count.
 */
import { clean, entire, invalid, longestText, type Result, ready, refuse, row } from '#operations/composer/frame'
import { numberFrom, textFrom } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'
import { DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'

/**
 * Turns down NaN, infinities, fractions and integers too large to be held exactly.
 */
const isCount = (value: number): boolean => Number.isSafeInteger(value) && value >= 0

export function estimateConversationContextUsageR10(given?: unknown): Result {
  const input = recordOf(given)
  const conversationTokens = numberFrom(input.conversationTokens)
  const contextWindow = numberFrom(input.contextWindow)
  if (!isCount(conversationTokens) || !isCount(contextWindow) || contextWindow === 0) {
    return invalid('A non-negative token count and positive context window are required.')
  }
  // The ratio stops at 1, so it cannot show an overflow by itself: 150 tokens in a window of 100
  // give 1, just as 100 do. `overContext` tells the two apart.
  const ratio = Math.min(1, conversationTokens / contextWindow)
  const overContext = conversationTokens > contextWindow
  return ready('context-usage-ready', { conversationTokens, contextWindow, ratio, overContext })
}

/** Too much for the model is no mistake; the user decides. */
export function checkContextBeforeSendR10(given?: unknown): Result {
  const input = recordOf(given)
  const [currentTokens, addedTokens, contextWindow] = [input.currentTokens, input.addedTokens, input.contextWindow].map(
    numberFrom,
  ) as [number, number, number]
  // Only finite numbers are asked for here, so fractions pass, unlike in the usage estimate above.
  const areKnown = [currentTokens, addedTokens, contextWindow].every(Number.isFinite)
  if (!areKnown || currentTokens < 0 || addedTokens < 0 || contextWindow <= 0) {
    return invalid('Current, added and context token counts are required.')
  }
  const projectedTokens = currentTokens + addedTokens
  // A window filled to the brim still fits: 900 and 100 in 1000 may be sent, 900 and 101 need the
  // user's yes. Both answers are `ok: true`, so callers must look at the status or the flags.
  const exceedsContext = projectedTokens > contextWindow
  return ready(exceedsContext ? 'confirmation-required' : 'within-context', {
    currentTokens,
    addedTokens,
    projectedTokens,
    contextWindow,
    exceedsContext,
    allowAutomaticSend: !exceedsContext,
    requiresUserConfirmation: exceedsContext,
  })
}

export function encodeUserTextAsOrdinaryInputR10(given?: unknown): Result {
  // The length is measured on the text before cleaning, and longer text is refused instead of cut.
  // Exactly `longestText` characters are accepted, which is also the limit of the copier that
  // `ready` uses.
  const text = textFrom(recordOf(given).text)
  return text.length > longestText
    ? invalid('Input exceeds the bounded text length.')
    : ready('ordinary-text-only', { text, specialTokenParsing: false, userTextIsData: true })
}

export function buildUsageTokenColumnR10(given?: unknown): Result {
  const value = numberFrom(recordOf(given).tokens)
  if (!isCount(value)) return invalid('A non-negative integer token count is required.')
  // Only a strict `true` makes the count a measured one; otherwise it is shown as estimated.
  const measured = recordOf(given).measured === true
  return ready('usage-column-ready', { column: 'tokens', value, measured, estimated: !measured })
}

const modelId = (value: unknown): string => clean(value, 160)
const here = { localOnly: true, networkAllowed: false }

export const tokens = {
  countComposerAndMessageTokensR10: row({
    adapter: 'tokeniseTextBatch',
    note: 'a verified local tokeniser or encoding',
    // A count of a part would say that the rest fits as well.
    whole: true,
    // The draft comes first and the message second, and both are sent uncut, so the adapter can
    // count each on its own.
    read: ({ draft, message, modelId: model }) => ({
      texts: [entire(draft), entire(message)],
      modelId: modelId(model),
      ...here,
    }),
  }),
  countAttachmentTokensR10: row({
    adapter: 'countAttachmentTokensLocally',
    note: 'the attachment text extraction and the local tokeniser',
    whole: true,
    // The records go into the payload as given; `call` makes the copy that the adapter receives.
    read: ({ files, modelId: model }) =>
      listOf(files).length > 0
        ? { files, modelId: modelId(model), ...here }
        : invalid('At least one attachment record is required.'),
  }),
  estimateConversationContextUsageR10,
  checkContextBeforeSendR10,
  inspectTokensForSelectionR10: row({
    adapter: 'inspectTokenSelectionLocally',
    note: 'the token display and the encoding',
    whole: true,
    // A selection is limited to 2000 here, before `call` sees it, so `whole` does not bring the
    // rest back.
    read: ({ text, modelId: model }) =>
      clean(text, 2000)
        ? { text: clean(text, 2000), modelId: modelId(model), ...here }
        : invalid('Selected text is required.'),
  }),
  encodeUserTextAsOrdinaryInputR10,
  countTokensLocallyR10: row({
    adapter: 'countLocallyNoNetwork',
    note: 'the local tokeniser and the encoding contract',
    whole: true,
    read: ({ text, modelId: model }) => ({
      text: entire(text),
      modelId: modelId(model),
      networkAllowed: false,
    }),
  }),
  buildUsageTokenColumnR10,
  resolvePerLegTokenEncodingR10: row({
    adapter: 'resolvePerLegTokenEncoding',
    note: 'an encoding name for every entry of the catalogue',
    read: ({ modelId: told, catalog }) => {
      const model = modelId(told)
      if (!model) return invalid('An opaque model id is required.')
      // A supplied array replaces the built-in catalogue altogether. An empty one therefore ends
      // in "model-not-found", even for a built-in model.
      const catalogue: readonly unknown[] = Array.isArray(catalog) ? catalog : DS_BUILTIN_CATALOG
      // Ids must match exactly, and of two entries with the same id the first is taken.
      const catalogueEntry = catalogue.find((entry) => textFrom(recordOf(entry).id) === model)
      return catalogueEntry
        ? { modelId: model, catalogueEntry, requireExplicitEncoding: true }
        : refuse('model-not-found', 'The opaque model id is not present in the supplied catalogue.')
    },
  }),
}
