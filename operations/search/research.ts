/*
 * Takes a topic through planning, searching and writing to a cited answer. Deep research first
 * asks for a set of tools and then enters deep search with it; deep search feeds the output of one
 * step into the next and stops at the first failure. Tracking questions and preparing a progress
 * view happen here without adapters. The remaining entries are rows that pass one checked request
 * to an adapter. Nothing is stored between calls, so run identifiers and resolved questions come
 * from the caller.
 */
import { type Adapters, siblingOf } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import {
  address,
  askReader,
  askStore,
  clone,
  first,
  invalid,
  mostText,
  needs,
  needsList,
  type Result,
  readRow,
  ready,
  refuse,
  result,
  storeRow,
  text,
  texts,
  upTo,
  upToEntries,
  within,
  workRow,
} from '#operations/search/frame'
import { isRecord, recordOf } from '#rules/record'

type Topic = Given<'topic' | 'query' | 'constraints' | 'mcpTools'>

/**
 * An empty or missing topic falls back to query, so { query: 'why' } gives 'why'; with both
 * filled, topic wins.
 */
const topicOf = (input: unknown): string => text(recordOf(input).topic || recordOf(input).query, 2000)

/** What is to be asked, as a text or in a record. */
function questionsFrom(value: unknown, most: number, name: 'question' | 'query'): string[] {
  const other = name === 'question' ? 'query' : 'question'
  // The limit applies before blanks are dropped, so fewer than most may come back. A record may
  // use either field name; the one given as name wins when both are filled.
  return first(value, most)
    .map((entry) => text(isRecord(entry) ? entry[name] || entry[other] : entry, 1000).trim())
    .filter(Boolean)
}

/**
 * The second need sees the queries as read, after blanks are gone: [' '] is a list and still
 * leaves nothing to search. The 20 in reads and the 20 in maxQueries belong together.
 */
const runParallelMultiQuerySearchR13 = readRow({
  adapter: 'runParallelRelaySearchQueries',
  reads: { queries: (value) => questionsFrom(value, 20, 'query'), topic: upTo(2000) },
  needs: [
    needsList('queries', 'A non-empty query list is required.'),
    [({ queries }) => queries.length > 0, 'invalid-input', 'At least one non-empty query is required.'],
  ],
  fixed: { maxQueries: 20 },
  absent: 'The parallel search through the relay is not available.',
})

/** Plans, searches and writes, one after the other; the first step that fails is the answer. */
async function runDeepSearchModeR13(input?: Topic, adapters?: Adapters | null): Promise<Result> {
  const topic = topicOf(input)
  if (!topic.trim()) return invalid('A deep-search topic is required.')
  const { constraints, mcpTools } = recordOf(input)
  const asked = { topic, constraints: recordOf(constraints) }
  const noPlanner = 'The deep-search planner is unavailable.'
  const plan = await askStore(adapters, 'planDeepSearchSubquestions', asked, {}, noPlanner)
  if (!plan.ok) return plan
  const queries = questionsFrom(recordOf(plan.data).subquestions, 30, 'question')
  // Stops here because the search row would refuse an empty list as a missing query, which would
  // blame the caller and not the planner.
  if (queries.length === 0) {
    return refuse('NEEDS-BUILDER-CHECK', 'The deep-search planner gave no bounded sub-questions.')
  }
  // The row has its own, lower limit: of 40 planned questions, questionsFrom keeps 30 and the
  // search gets 20.
  const found = await runParallelMultiQuerySearchR13({ queries, topic }, adapters)
  if (!found.ok) return found
  // The tools reach the writer alone; planner and search aren't told of them.
  const sources = { topic, plan: plan.data, searchResults: found.data, mcpTools: recordOf(mcpTools) }
  const noWriter = 'Nobody is available to write a cited answer.'
  return askReader(adapters, 'synthesiseCitedDeepResearchAnswer', sources, { requireCitations: true }, noWriter)
}

async function runDeepResearchModeR13(input?: Topic, adapters?: Adapters | null): Promise<Result> {
  const topic = topicOf(input)
  if (!topic.trim()) return invalid('A research topic is required.')
  try {
    const library = siblingOf(adapters, 'mcpCoreR5', McpCoreR5)
    const asked = { requestedFor: 'deep-research', topic }
    const tools = await library.buildDeepResearchMcpToolsR5(asked, recordOf(adapters).mcp as Adapters)
    if (tools?.ok !== true) return refuse('NEEDS-BUILDER-CHECK', 'No verified research tool set came back.')
    // The await keeps a rejected promise inside this try; without it the catch would miss it.
    // mcpTools comes last in the record, so the tools just built replace those the caller sent.
    return await runDeepSearchModeR13({ ...recordOf(clone(input)), mcpTools: recordOf(tools).data }, adapters)
  } catch {
    return refuse('adapter-failed', 'The research tool builder failed closed.')
  }
}

interface Question {
  id: string
  question: string
  status: 'open' | 'resolved'
}

function trackOpenResearchQuestionsR13(
  input: Given<'questions' | 'resolvedIds'>,
): Result<{ questions: Question[]; openCount: number }> | Result<never> {
  const { questions: given, resolvedIds } = recordOf(input)
  if (!Array.isArray(given)) return invalid('A research question list is required.')
  const resolved = texts(resolvedIds, 200, 120)
  const questions = first(given, 200)
    .map((entry, index): Question => {
      // The field text is renamed to words because the helper of that name is called in the next
      // lines.
      const { id: told, question, text: words } = isRecord(entry) ? entry : { question: entry }
      // The number comes from the place in the given list, before blanks are dropped: ['a', '',
      // 'c'] gives q-1 and q-3, and resolvedIds ['q-3'] closes 'c'. Ids and resolvedIds share the
      // limit of 120 and must keep sharing it to match.
      const id = text(told || `q-${index + 1}`, 120)
      return { id, question: text(question || words, 1000), status: resolved.includes(id) ? 'resolved' : 'open' }
    })
    .filter(({ question }) => question)
  return ready('questions-tracked', {
    questions,
    openCount: questions.filter(({ status }) => status === 'open').length,
  })
}

const states = ['queued', 'running', 'completed', 'failed', 'blocked']

/** What a view of a running search shows. It says itself that nobody has drawn it yet. */
function buildDeepSearchProgressViewR13(input: Given<'runId' | 'status' | 'steps'>) {
  const { runId: given, status, steps: told } = recordOf(input)
  const runId = text(given, 180)
  if (!runId) return invalid('A research run identifier is required.')
  // A status has to match one of the states to the letter, else the step is shown as queued:
  // 'Completed' and 'completed' together give 1 of 2 completed.
  const steps = first(told, 100).map((entry, index) => {
    const step = isRecord(entry) ? entry : { label: entry }
    return {
      id: text(step.id || `step-${index + 1}`, 120),
      label: text(step.label || step.question, 300),
      status: states.find((state) => state === step.status) ?? 'queued',
    }
  })
  const view = {
    runId,
    status: text(status || 'running', 40),
    steps,
    completed: steps.filter((step) => step.status === 'completed').length,
    total: steps.length,
    renderTarget: 'ChatCoreR9 web/chat/messages',
  }
  const reason = 'Progress view data is prepared, but no R9 chat progress-renderer export has been verified.'
  // The view is filled in although ok is false, so a caller has to look at data as well as ok.
  return result(false, 'NEEDS-BUILDER-CHECK', view, reason)
}

/**
 * The limit of 30 is also told to the adapter as maxUrls, so both change together.
 */
const addressesFrom = (value: unknown): string[] => first(value, 30).map(address).filter(Boolean)

const sourcesFrom = (value: unknown) =>
  first(value, 100)
    .map(recordOf)
    .map(({ title, url, claim }) => ({ title: text(title, 300), url: address(url), claim: text(claim, 1000) }))
    .filter(({ url }) => url)

/**
 * A need gets the fields as read first and the raw input second. The source check uses both: no
 * list at all and a list without a usable address give different messages. Evidence merely has to
 * be a list, so an empty one meets that need.
 */
export const research = {
  runDeepResearchModeR13,
  runDeepSearchModeR13,
  runParallelMultiQuerySearchR13,
  trackOpenResearchQuestionsR13,
  buildDeepSearchProgressViewR13,

  batchBrowseResearchUrlsR13: workRow({
    adapter: 'batchBrowseResearchUrls',
    reads: { urls: addressesFrom },
    needs: [
      needsList('urls', 'A URL list is required.'),
      [({ urls }) => urls.length > 0, 'invalid-input', 'At least one public HTTPS URL is required.'],
    ],
    fixed: { fetchThroughRelayOrBrowserOnly: true, maxUrls: 30 },
    absent: 'The reading of pages through the relay or the browser is not available.',
  }),

  verifyPrimaryResearchSourcesR13: workRow({
    adapter: 'verifyPrimaryResearchSources',
    reads: { sources: sourcesFrom },
    needs: [
      [(_, input) => Array.isArray(input.sources), 'invalid-input', 'A source list is required.'],
      [({ sources }) => sources.length > 0, 'invalid-input', 'At least one valid HTTPS source is required.'],
    ],
    fixed: { fetchThroughRelayOrBrowserOnly: true },
    absent: 'The check of primary sources is not available.',
  }),

  runResearchSelfReflectionLoopR13: workRow({
    adapter: 'researchSelfReflectionLoop',
    reads: {
      topic: upTo(2000),
      draft: upTo(mostText),
      maxRounds: within(1, 3, 2),
    },
    needs: [needs('draft', 'A research draft is required.')],
    fixed: { searchOnlyThroughRelay: true, requireCitations: true },
    absent: 'Nobody is available to review the draft.',
  }),

  runGapDrivenIterativeResearchR13: workRow({
    adapter: 'runGapDrivenIterativeResearch',
    reads: {
      topic: upTo(2000),
      draft: upTo(mostText),
      maxHops: within(1, 5, 3),
    },
    needs: [needs('topic', 'A topic is required for gap-driven research.')],
    fixed: { requireCitations: true },
    absent: 'The research of gaps is not available.',
  }),

  planKnowledgeGraphResearchR13: storeRow({
    adapter: 'planKnowledgeGraphResearch',
    reads: { topic: upTo(2000) },
    needs: [needs('topic', 'A research topic is required.')],
    fixed: { requireExistingGraph: true },
    absent: 'The knowledge graph is not available.',
  }),

  scoreKnowledgeConfidenceR13: workRow({
    adapter: 'scoreKnowledgeConfidence',
    reads: { claim: upTo(2000), evidence: upToEntries(100) },
    needs: [[(_, input) => Array.isArray(input.evidence), 'invalid-input', 'A grounded evidence list is required.']],
    fixed: { requireEvidenceGrounding: true },
    absent: 'Nobody is available to score the evidence.',
  }),
}
