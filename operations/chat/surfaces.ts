/*
 * Prepares what a chat shows around its messages: status dots, tool call cards, speed and usage
 * labels, dialogs, charts and a session report. The simpler pieces are worked out from the input
 * alone and returned at once as ready or refused. Settings, artifact templates and the prompt
 * inspector are tables that name an adapter, the readers of its fields and the needs that must
 * hold. The session report takes the longest path, since it joins a run report from the agent
 * library with a scratchpad and a turn log before its own adapter is called.
 */
import { AgentCoreR3 } from '#operations/agent-r3/library'
import {
  byUser,
  call,
  clean,
  clone,
  entire,
  id,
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
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Several state names share a colour. A state that is not listed here gets no dot at all, so a new
 * state needs a row before it can show.
 */
const dots = new Map([
  ['needs-permission', 'yellow'],
  ['permission-required', 'yellow'],
  ['failed', 'red'],
  ['error', 'red'],
  ['finished-ready-review', 'green'],
  ['ready-to-review', 'green'],
  ['finished', 'green'],
])

export function deriveChatStatusDotR9(given?: unknown): Result {
  const { runState, status, hasUnread } = recordOf(given)
  // runState wins over status whenever it is truthy, and lower-casing lets Failed find its red
  // dot. The unread dot is kept apart from this one: a failed chat with unread messages has both,
  // red and blue. Only a hasUnread of exactly true counts.
  const state = clean(runState || status, 48).toLowerCase()
  const unreadDot = hasUnread === true ? 'blue' : null
  return ready('derived', { dot: dots.get(state) ?? null, unreadDot, sourceState: state || null })
}

export function buildToolCallTranscriptCardR9(given?: unknown): Result {
  const call = recordOf(given)
  const [callId, toolName] = [id(call.callId), clean(call.toolName, 120)]
  // Only these two are required. The status and the summary may be empty on the finished card.
  if (!callId || !toolName) return refuse('invalid-tool-call', 'A tool-call identifier and name are required.')
  return ready('transcript-card-ready', {
    callId,
    toolName,
    status: clean(call.status, 40),
    arguments: clone(call.arguments),
    resultSummary: clean(call.resultSummary, 800),
    secretsRedacted: true,
  })
}

export function formatPerTurnGenerationSpeedR9(given?: unknown): Result {
  const tokens = numberFrom(recordOf(given).outputTokens)
  const ms = numberFrom(recordOf(given).durationMs)
  // The test is written as a negated whole because comparisons with NaN are false, so an
  // unreadable number is refused too. Zero tokens are allowed; a duration of zero is not, as it
  // would be the divisor.
  if (!(tokens >= 0 && ms > 0 && Number.isFinite(tokens) && Number.isFinite(ms))) {
    const reason = 'Non-negative output tokens and a positive duration are required.'
    return refuse('invalid-generation-metrics', reason)
  }
  // Tokens per millisecond times 1000 is tokens per second; the further factor of ten, taken off
  // again after rounding, keeps one decimal. For 250 tokens in 3000 ms this is 833.33, rounded to
  // 833, so 83.3 tok/s.
  const tokensPerSecond = Math.round((tokens * 10_000) / ms) / 10
  return ready('formatted', { tokensPerSecond, label: `${tokensPerSecond.toFixed(1)} tok/s` })
}

export function formatPerReplyTokenUsageR9(given?: unknown): Result {
  const { inputTokens, outputTokens, totalTokens } = recordOf(given)
  const [input, output, total] = [inputTokens, outputTokens, totalTokens].map(numberFrom) as [number, number, number]
  const areCounts = [input, output, total].every((count) => Number.isSafeInteger(count) && count >= 0)
  // The total may be larger than its parts but not smaller: with 100 in and 50 out, 180 passes and
  // 140 is refused.
  if (!areCounts || total < input + output)
    return refuse('invalid-token-usage', 'Valid token usage counts are required.')
  // The label groups thousands in the British way, so 12345 reads as 12,345 tokens.
  return ready('formatted', { usage: { input, output, total }, label: `${total.toLocaleString('en-GB')} tokens` })
}

const settingNames = ['temperature', 'topP', 'maxTokens']

function settingsFrom(value: unknown): Record<string, number> {
  const given = recordOf(value)
  // A setting that was not given stays out of the result, while one given as null becomes 0. That
  // keeps "not touched" apart from "set to nothing". Names outside settingNames are dropped.
  const told = settingNames
    .filter((name) => Object.hasOwn(given, name))
    .map((name): [string, number] => [name, given[name] === null ? 0 : numberFrom(given[name])])
  // A bad setting falls away alone and does not spoil the others: a temperature of 0.7 with a topP
  // of -1 leaves just the temperature. The need of setPerChatGenerationSettingsR9 refuses only
  // when none is left. No upper limit is applied here.
  return Object.fromEntries(told.filter(([, setting]) => Number.isFinite(setting) && setting >= 0))
}

/** What a model thinks to itself is never shown; a summary made for the user is, folded. */
const parseCollapsibleReasoningR9: Operation = async (given, adapters) => {
  const { rawThink, reasoningSummary } = recordOf(given)
  // This comes before the summary is read, so raw thinking refuses the request even when a good
  // summary was sent with it. The refusal says that the text was dropped and does not repeat it. A
  // blank or non-string rawThink is passed over.
  if (typeof rawThink === 'string' && rawThink.trim()) {
    const data = { rawContentDiscarded: true }
    return refuse('private-reasoning-suppressed', 'Raw internal reasoning is not displayed.', data)
  }
  const summary = clean(reasoningSummary, 1600)
  if (!summary) return refuse('summary-unavailable', 'No approved reasoning summary was supplied.')
  const terms = { collapsedByDefault: true, rawReasoningIncluded: false }
  return call(adapters, 'renderApprovedReasoningSummary', { summary }, terms)
}

/**
 * A need gets the values from reads first and the input second. The two scan flags are not among
 * the reads, so they are taken from the input, and they must be exact: a credentialsIncluded that
 * is left out is undefined, not false, and is refused.
 */
const inspectRenderedPromptR9 = storeRow({
  adapter: 'showRedactedRenderedPrompt',
  reads: { renderedPrompt: entire, turnId: id },
  needs: [
    [byUser, 'user-gesture-required', 'Open the prompt inspector from a direct user action.'],
    [
      (_, { secretScanReceipt, credentialsIncluded }) => secretScanReceipt === true && credentialsIncluded === false,
      'secret-scan-required',
      'The rendered prompt cannot be displayed until the secret filter has confirmed it is safe.',
    ],
    [({ renderedPrompt }) => renderedPrompt !== '', 'empty-prompt', 'The rendered prompt is unavailable.'],
  ],
  // The adapter knows the text as prompt, hence the new name.
  payload: ({ renderedPrompt: prompt, turnId }) => ({ prompt, turnId }),
  fixed: { credentialsIncluded: false, secretScanReceipt: true },
})

export function buildMultiQuestionDialogR9(given?: unknown): Result {
  const asked = listOf(recordOf(given).questions)
  // Too many questions refuse the dialog, whereas options beyond the twelfth are merely cut off
  // further down.
  if (asked.length === 0 || asked.length > 4) {
    return refuse('question-limit', 'The dialog must contain between one and four questions.')
  }
  const questions = asked.map((question, index) => {
    // The id is renamed because the plain name would hide the imported id helper. A question
    // without one is named by its place, so the second becomes q2.
    const { id: told, prompt, options, allowFreeText } = recordOf(question)
    return {
      id: clean(told || `q${index + 1}`, 80),
      prompt: clean(prompt),
      options: listOf(options).slice(0, 12).map(short(140)),
      allowFreeText: allowFreeText === true,
    }
  })
  // One question whose prompt is empty after cleaning refuses the whole dialog; the others are not
  // shown without it.
  return questions.every(({ prompt }) => prompt)
    ? ready('dialog-descriptor-ready', { questions, maxQuestions: 4, userResponseRequired: true })
    : refuse('invalid-question', 'Each question needs a prompt.')
}

export function buildVisualClarificationOptionCardsR9(given?: unknown): Result {
  const asked = listOf(recordOf(given).options)
  if (asked.length < 2 || asked.length > 12) {
    return refuse('invalid-options', 'Provide between two and twelve clarification options.')
  }
  // As in the question dialog, a missing id is made from the place, option-1 for the first. The
  // preview may end up empty, but a card without a title refuses the whole set.
  const options = asked.map((option, index) => {
    const { id: told, title, description, preview } = recordOf(option)
    return {
      id: clean(told || `option-${index + 1}`, 80),
      title: clean(title, 120),
      description: clean(description, 400),
      preview: publicAddress(preview),
    }
  })
  return options.every(({ title }) => title)
    ? ready('option-cards-ready', { options, requiresUserSelection: true })
    : refuse('invalid-option', 'Every option needs a title.')
}

const buildChatChartFromTabularDataR9: Operation = async (given, adapters) => {
  const { columns, rows, chartSpec } = recordOf(given)
  const width = listOf(columns).length
  // An empty list of rows is accepted, an empty list of columns is not.
  if (width === 0 || width > 40 || !Array.isArray(rows) || rows.length > 2000) {
    return refuse('invalid-chart-data', 'The chart needs bounded columns and rows.')
  }
  // Rows may be longer than the header but not shorter. With three columns, a row of five cells
  // keeps its first three in the table below, and a row of two refuses the chart.
  if (!rows.every((cells) => Array.isArray(cells) && cells.length >= width)) {
    return refuse('invalid-chart-row', 'Every row must match the column count.')
  }
  const table = {
    columns: listOf(columns).map(short(120)),
    rows: rows.map((cells: unknown[]) => cells.slice(0, width)),
  }
  return call(adapters, 'renderChatChartFromTabularData', { ...table, chartSpec: chartSpec || {} })
}

const buildPerChatSessionReportR9: Operation = async (given, adapters) => {
  const { chatId: told, run } = recordOf(given)
  const chatId = id(told)
  if (!chatId || !isRecord(run)) return refuse('missing-chat-run', 'A chat id and verified run snapshot are required.')
  const library = siblingOf(adapters, 'agentCoreR3', AgentCoreR3)
  // The agent library works with its own set of adapters, kept under r3Adapters, and not with
  // those of the chat.
  const own = recordOf(recordOf(adapters).r3Adapters)
  const about = { chatId, runId: id(run.id), source: 'durable-run-attempts' }
  try {
    // This stands inside the try so that a throw while the run report is built becomes a refusal.
    const runReport = library.buildRunReportR3(clone(run))
    // Neither read depends on the other, so both start together. If either one rejects, the catch
    // below answers for it.
    const [notes, log] = await Promise.all([
      library.manageChatAgentScratchpadR3(chatId, 'read', {}, own),
      call(adapters, 'readDurableChatTurnLog', about, {}, 'durable chat turn-log read adapter'),
    ])
    // A read that answers with a refusal has not thrown, so it must be tested here. The refusal
    // goes back unchanged, and the scratchpad's comes first if both failed.
    if (!notes.ok) return notes
    if (!log.ok) return log
    const report = { chatId, runReport, scratchpad: notes.data, turnLog: log.data }
    return call(adapters, 'buildPerChatSessionReport', report, { credentialsIncluded: false })
  } catch {
    return refuse('session-report-failed', 'The session report could not be assembled.')
  }
}

/**
 * The needs compare with the empty string because the readers give that for a missing id or text.
 * A new entry whose reader gives something else needs a test to match.
 */
export const surfaces = {
  deriveChatStatusDotR9,
  setChatReasoningDepthR9: row({
    adapter: 'setChatReasoningDepth',
    reads: { chatId: id, depth: short(40) },
    needs: [
      [
        ({ chatId, depth }) => chatId !== '' && depth !== '',
        'invalid-reasoning-depth',
        'A chat id and selected depth are required.',
      ],
    ],
  }),
  setSessionOutputStyleR9: row({
    adapter: 'setSessionOutputStyle',
    reads: { sessionId: id, style: short(60) },
    needs: [
      [
        ({ sessionId, style }) => sessionId !== '' && style !== '',
        'invalid-output-style',
        'A session id and output style are required.',
      ],
    ],
  }),
  editContextBeforeCompactionR9: row({
    adapter: 'editContextBeforeCompaction',
    reads: { chatId: id, turnId: id, staleToolResultIds: (value) => listOf(value).map(id) },
    needs: [
      [
        ({ staleToolResultIds }) => staleToolResultIds.length > 0,
        'missing-stale-results',
        'Select at least one stale tool result to remove.',
      ],
    ],
    fixed: { compactionOwner: 'existing-context-compaction', rebuildCompaction: false },
  }),
  buildToolCallTranscriptCardR9,
  formatPerTurnGenerationSpeedR9,
  formatPerReplyTokenUsageR9,
  setPerChatGenerationSettingsR9: row({
    adapter: 'setPerChatGenerationSettings',
    reads: { chatId: id, settings: settingsFrom },
    needs: [
      [
        ({ chatId, settings }) => chatId !== '' && Object.keys(settings).length > 0,
        'invalid-generation-settings',
        'A chat id and at least one finite non-negative setting are required.',
      ],
    ],
    fixed: { validateAgainstLiveLimits: true },
  }),
  parseCollapsibleReasoningR9,
  inspectRenderedPromptR9,
  buildMultiQuestionDialogR9,
  buildChatChartFromTabularDataR9,
  renderHtmlArtifactTemplateR9: storeRow({
    adapter: 'renderSafeHtmlArtifactTemplate',
    reads: { kind: short(40), data: orEmpty },
    needs: [
      [
        ({ kind }) => ['slide-deck', 'status-report', 'incident-report', 'triage-board'].includes(kind),
        'unknown-artifact-template',
        'Choose a supported artifact template.',
      ],
    ],
    fixed: { scriptsAllowed: false, externalResourcesAllowed: false },
  }),
  buildVisualClarificationOptionCardsR9,
  buildPerChatSessionReportR9,
}
