/*
 * Decides which retrieved passages are good enough to answer from, and hands the heavier retrieval
 * work to adapters. The similarity floor, the sentence window and the metadata filter are worked
 * out here from the input alone, without an adapter. The other entries are rows: they read limited
 * fields, check what is needed and call the adapter they name, with the fixed values added. Both
 * kinds answer with a Result, in which bad input becomes a status.
 */
import type { Adapters } from '#operations/kit/adapters'
import { type Given, numberFrom } from '#operations/kit/read'
import {
  clone,
  first,
  invalid,
  mostText,
  needs,
  needsList,
  type Result,
  ready,
  refuse,
  result,
  storeRow,
  text,
  upTo,
  upToEntries,
  within,
  workRow,
} from '#operations/search/frame'
import { sentencesOf } from '#operations/search/sentences'
import { isRecord, recordOf } from '#rules/record'

interface NearEnough {
  candidates: unknown[]
  minimumSimilarity: number
  mayAnswerFromRejectedChunks: false
  answer?: string
}

/** What is too far from the question answers nothing: then the document doesn't hold the answer. */
function applyMinimumSimilarityFloorR13(
  input: Given<'candidates' | 'minimumSimilarity'>,
): Result<NearEnough> | Result<never> {
  const { candidates: given, minimumSimilarity } = recordOf(input)
  // The floor must be a number already: 0.6 passes, while '0.6' and 1.2 are refused. NaN fails
  // too, since isShare finds it neither above 0 nor below 1.
  if (!Array.isArray(given) || typeof minimumSimilarity !== 'number' || !isShare(minimumSimilarity)) {
    return invalid('Candidates and an explicit similarity floor from 0 to 1 are required.')
  }
  const near = first(given).filter((candidate) => {
    const { score } = recordOf(candidate)
    // isFinite doesn't turn texts into numbers, so a score of '0.9' is dropped like a missing one.
    // The floor itself counts as near: at 0.6, scores 0.9 and 0.6 stay and 0.59 goes.
    return Number.isFinite(score) && (score as number) >= minimumSimilarity
  })
  const data = { candidates: near.map(clone), minimumSimilarity, mayAnswerFromRejectedChunks: false } as const
  if (near.length > 0) return ready('above-floor', data)
  const reason = 'No candidate met the supplied similarity floor.'
  // Here ok is true because finding nothing is a valid outcome; callers tell it from a hit by the
  // status. An empty candidate list ends here too.
  return result(true, 'not-in-document', { answer: 'Not in the document.', ...data }, reason)
}

const isShare = (value: number): boolean => value >= 0 && value <= 1

interface SentenceWindow {
  sentenceIndex: number
  startIndex: number
  endIndexExclusive: number
  selectedSentence: string
  window: string[]
  totalSentences: number
}

/** A sentence that was found, with those around it. */
function retrieveSentenceWindowR13(
  input: Given<'text' | 'sentenceIndex' | 'radius'>,
): Result<SentenceWindow> | Result<never> {
  const { text: given, sentenceIndex, radius } = recordOf(input)
  const document = text(given, mostText)
  if (!document.trim() || typeof sentenceIndex !== 'number' || !Number.isInteger(sentenceIndex)) {
    return invalid('Document text and a zero-based sentenceIndex are required.')
  }
  const sentences = sentencesOf(document)
  const selectedSentence = sentences[sentenceIndex]
  if (selectedSentence === undefined) return refuse('out-of-range', 'The sentence index is outside the document.')
  const asked = numberFrom(radius)
  // Without a usable radius, two sentences on either side are taken. Otherwise it is held between
  // 0 and 10 and then loses its fraction: 15 becomes 10 and 1.5 becomes 1.
  const around = Number.isNaN(asked) ? 2 : Math.trunc(Math.min(10, Math.max(0, asked)))
  const startIndex = Math.max(0, sentenceIndex - around)
  // The end is exclusive, hence the + 1. With five sentences, index 4 and radius 2, the window
  // runs from 2 to min(5, 7) = 5 and holds three sentences.
  const endIndexExclusive = Math.min(sentences.length, sentenceIndex + around + 1)
  const window = sentences.slice(startIndex, endIndexExclusive)
  const totalSentences = sentences.length
  return ready('window-ready', {
    sentenceIndex,
    startIndex,
    endIndexExclusive,
    selectedSentence,
    window,
    totalSentences,
  })
}

/** To the letter, but 5 and "5" are the same, and so are nothing and an empty text. */
function filterRetrievalByDocumentMetadataR13(
  input: Given<'documents' | 'filters'>,
): Result<{ documents: unknown[]; count: number; exactMatchKeys: string[] }> | Result<never> {
  const { documents: given, filters } = recordOf(input)
  if (!Array.isArray(given) || !isRecord(filters)) {
    return invalid('Documents and an exact-match metadata filter object are required.')
  }
  const exactMatchKeys = Object.keys(filters)
  const wanted = exactMatchKeys.map((name) => [name, text(filters[name], mostText)] as const)
  const documents = first(given).filter((document) => {
    const metadata = recordOf(recordOf(document).metadata)
    // Every filter has to match, so an empty filter object keeps all records. The filter { author:
    // null } keeps documents without an author; an entry such as 'x' is dropped for not being a
    // record.
    return isRecord(document) && wanted.every(([name, value]) => text(metadata[name], mostText) === value)
  })
  return ready('filtered', { documents: documents.map(clone), count: documents.length, exactMatchKeys })
}

/**
 * One row serves two exported names and the guarded variant below, so a change here reaches all
 * three.
 */
const rerank = workRow({
  adapter: 'rerankTopRetrievalCandidates',
  reads: {
    query: upTo(2000),
    candidates: upToEntries(100),
    maximum: within(1, 50, 20),
  },
  needs: [needsList('candidates', 'A non-empty candidate list is required for reranking.')],
  fixed: { relayOnly: true },
  absent: 'The reranker is not available.',
})

type Reranked = Given<'query' | 'candidates' | 'maximum' | 'memorySearch' | 'memoryCollection'>

async function rerankRetrievalResultsR13(input?: Reranked, adapters?: Adapters | null): Promise<Result> {
  const { memorySearch, memoryCollection } = recordOf(input)
  // The check comes before the row, so no adapter is called for a memory search. Just true itself
  // refuses; 'true' or 1 goes on to the reranker.
  if (memorySearch === true || memoryCollection === true) {
    return refuse('MISSING', 'Memory retrieval belongs to FilesCoreR15; no memory or vector store is assumed here.')
  }
  return rerank(input, adapters)
}

/**
 * The adapter text is the key under which the adapter is found and may differ from the entry's own
 * name: runHybridKnowledgeGraphDenseRetrievalR13 calls hybridKnowledgeGraphDenseRetrieval.
 * Renaming an entry must leave that text as it is.
 */
export const ranking = {
  applyMinimumSimilarityFloorR13,
  retrieveSentenceWindowR13,
  filterRetrievalByDocumentMetadataR13,
  rerankTopRetrievalCandidatesR13: rerank,
  rerankBeforeAnsweringR13: rerank,
  rerankRetrievalResultsR13,

  expandRetrievalQueryR13: workRow({
    adapter: 'expandRetrievalQuery',
    reads: { query: upTo(2000), maxAlternates: within(1, 8, 4) },
    needs: [needs('query', 'A retrieval query is required.')],
    fixed: { relayOnly: true },
    absent: 'The query expansion model is not available.',
  }),

  runHybridInAppRetrievalR13: storeRow({
    adapter: 'runHybridInAppRetrieval',
    reads: { query: upTo(2000) },
    needs: [needs('query', 'An in-app search query is required.')],
    fixed: { requireDenseIndex: true, requireKeywordIndex: true },
    absent: 'The hybrid semantic index/embedding store is not verified.',
  }),

  runHybridKnowledgeGraphDenseRetrievalR13: storeRow({
    adapter: 'hybridKnowledgeGraphDenseRetrieval',
    reads: { query: upTo(2000) },
    needs: [needs('query', 'A hybrid retrieval query is required.')],
    fixed: { requireDenseIndex: true, requireKnowledgeGraph: true },
    absent: 'The knowledge graph and its dense index are not verified.',
  }),

  runInstructionAwareRetrievalR13: storeRow({
    adapter: 'runInstructionAwareRetrieval',
    reads: { query: upTo(2000), instructions: upTo(4000) },
    needs: [needs('query', 'A retrieval query is required.')],
    fixed: { requireExistingIndex: true },
    absent: 'The instruction-aware index is not verified.',
  }),

  evaluateRetrievalAgainstDocumentR13: workRow({
    adapter: 'evaluateRetrievalAgainstDocument',
    reads: { documentText: upTo(mostText), retrievalConfig: recordOf },
    needs: [needs('documentText', 'Attached document text is required.')],
    fixed: { relayOnly: true },
    absent: 'The retrieval evaluation is not available.',
  }),
}
