/*
 * Looks up the user's memories and picks which of them go along with a turn. The two searches
 * first recall from the store and then hand what came back to a search library as its candidates,
 * so a ranking can't bring in a memory the store no longer holds. The keyword matching, the fusion
 * scoring and the per-turn selection work on lists given by the caller and call no adapter. The
 * remaining entries are described as rows, which name the adapter that does the work and the
 * fields read for it. No state is kept between calls.
 */
import { BackendCoreR14 } from '#operations/backend/library'
import {
  clone,
  cloneAll,
  id,
  ids,
  invalid,
  isYes,
  needs,
  present,
  type Result,
  ready,
  record,
  records,
  refuse,
  row,
  text,
  textOr,
  upTo,
  upToIds,
  within,
} from '#operations/files/frame'
import { countOf, unspaced, wordsOf } from '#operations/files/words'
import { type Adapters, siblingOf } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import { SearchCoreR13 } from '#operations/search/library'
import { recordOf } from '#rules/record'

/** What the stores still hold of the user's memories. An index only ranks these: it never is the memory. */
async function recall(asked: object, adapters: unknown, failed: string): Promise<Result<unknown[]>> {
  // The list is taken from items, then data.items, then data itself. An empty list stops that
  // search, because ?? passes over null and undefined alone. Without ok set to true the answer
  // becomes a refusal, with MISSING as its status when the store gave none.
  const library = siblingOf(adapters, 'backendCoreR14', BackendCoreR14)
  const answer = recordOf(await library.recallLongTermMemoryIntoChatR14(asked, record(recordOf(adapters).backendDeps)))
  const { ok, status, reason, items, data } = answer
  return ok === true
    ? ready(present(items ?? recordOf(data).items ?? data))
    : refuse(textFrom(status) || 'MISSING', textFrom(reason) || failed)
}

/**
 * Both searches need the same pair: the library that ranks and the search adapters it works with.
 */
const searching = (adapters: unknown) => ({
  library: siblingOf(adapters, 'searchCoreR13', SearchCoreR13),
  sets: record(recordOf(adapters).searchAdapters),
})

async function searchChatsAndMemorySemanticallyR15(
  given?: Given<'query' | 'scope' | 'limit'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const query = text(input.query, 1000)
  if (!query) return invalid('A memory search query is required.')
  // The limit goes to the recall alone. The ranking request below carries none, so the number of
  // candidates is settled here.
  const asked = { query, scope: textOr('saved-memory', 40)(input.scope), limit: within(1, 30, 10)(input.limit) }
  const memories = await recall(asked, adapters, 'The canonical memory recall did not pass.')
  // A failed recall ends the search. Ranking without the store's answer would have no candidates
  // to hold it to.
  if (!memories.ok) return memories
  const { library, sets } = searching(adapters)
  const request = { query, source: 'memory', candidates: memories.data }
  const found = recordOf(await library.runHybridInAppRetrievalR13(request, sets))
  if (found.ok !== true) {
    return refuse(textFrom(found.status) || 'MISSING', textFrom(found.reason) || 'The retrieval surface failed closed.')
  }
  const items = clone(found.items ?? found.data ?? [])
  return ready({ items, canonicalCopy: 'device-store-and-cloud-copy', vectorStoreIsNotCanonical: true })
}

/**
 * Recalls as the search above does, but hands back the library's ranking unchanged, without
 * checking ok or copying items. A caller may therefore meet two shapes: a refusal made here, or
 * whatever the library answered.
 */
async function runGraphBackedMemoryRetrievalR15(
  given?: Given<'query' | 'limit'>,
  adapters?: Adapters | null,
): Promise<unknown> {
  const input = recordOf(given)
  const query = text(input.query, 1000)
  if (!query) return invalid('A graph-memory query is required.')
  const asked = { query, scope: 'long-term-memory', limit: within(1, 30, 10)(input.limit) }
  const memories = await recall(asked, adapters, 'Canonical memory recall is unavailable.')
  if (!memories.ok) return memories
  const { library, sets } = searching(adapters)
  const request = { query, source: 'memory', candidates: memories.data }
  return library.runHybridKnowledgeGraphDenseRetrievalR13(request, sets)
}

/** Handed back as the store has answered. */
async function recallSemanticSavedMemoryR15(
  given?: Given<'query' | 'limit'>,
  adapters?: Adapters | null,
): Promise<unknown> {
  // A blank query is passed on instead of being refused, and the store decides what to do with it.
  const { query, limit } = recordOf(given)
  const library = siblingOf(adapters, 'backendCoreR14', BackendCoreR14)
  const asked = { query: text(query, 1000), scope: 'saved-memory', limit: within(1, 50, 10)(limit) }
  return library.recallLongTermMemoryIntoChatR14(asked, record(recordOf(adapters).backendDeps))
}

/**
 * A score of zero means nothing matched, so those entries are dropped. The filter makes a new
 * array, which keeps the sort from reordering the caller's list, and equal scores stay in the
 * order they came in.
 */
const bestFirst = <Ranked extends { score: number }>(ranked: readonly Ranked[]): Ranked[] =>
  ranked.filter(({ score }) => score > 0).sort((one, other) => other.score - one.score)

function recallAutoMemoryNotesR15(input?: Given<'query' | 'notes'>) {
  const { query, notes } = recordOf(input)
  const given = text(query, 1000).toLowerCase().split(/\s+/).filter(Boolean)
  // Splitting at spaces leaves a run of text written without them as one long term, which would
  // hardly be found in a note. Such a term is broken up by wordsOf, and the others stay as typed.
  const terms = given.flatMap((term) => (unspaced.test(term) ? wordsOf(term) : term))
  if (terms.length === 0) return invalid('An Auto Memory query is required.')
  // The score counts the query terms found anywhere in the note, even inside a longer word. For
  // the query "red car", the note "a red card" scores 2, since "car" lies within "card". A term
  // typed twice counts twice.
  const ranked = records(notes).map((note) => {
    const written = text(note.text, 2000)
    const lower = written.toLowerCase()
    return { id: id(note.id), text: written, score: terms.filter((term) => lower.includes(term)).length }
  })
  // A note without a usable id is left out before ranking, so it takes none of the 30 places.
  const items = bestFirst(ranked.filter((note) => note.id)).slice(0, 30)
  return ready({ items, method: 'local-keyword', vectorRecall: false }, 'ranked')
}

/** Words that a text holds often count for more, but less and less; in a long text, each counts for less. */
const weightOf = (count: number, length: number): number =>
  count > 0 ? (2.2 * count) / (count + 1.2 * (0.25 + (0.75 * length) / 100)) : 0

function fuseBm25EntityMemorySearchR15(given?: Given<'query' | 'documents' | 'limit'>) {
  const input = recordOf(given)
  const terms = wordsOf(text(input.query, 1000))
  if (terms.length === 0) return invalid('A non-empty memory query is required.')
  const ranked = records(input.documents).map((document, place) => {
    const body = text(document.text || document.content, 4000)
    const entities = present(document.entities, 100).map((entity) => text(entity, 100))
    // Entity names join the words of the text, so a term that names an entity adds to the word
    // weight as well as to the entity matches. They also make the document longer, which lowers
    // the weights a little.
    const words = wordsOf(`${body} ${entities.join(' ')}`)
    // Who looks for one sign finds it within words as well.
    const counts = countOf([...words, ...(body.match(/\p{Script=Han}/gu) ?? [])])
    // An entity of several words can be matched by one of them: "New York" is entered as "new" and
    // "york".
    const named = new Set(entities.flatMap((entity) => entity.toLowerCase().split(/\s+/)))
    const entityMatches = terms.filter((term) => named.has(term)).length
    // Traced through weightOf, a term found once among 100 words gives 2.2 / 2.2 = 1, and twice
    // gives 4.4 / 3.2 = 1.375. Once among 20 words gives 2.2 / 1.48, about 1.49. However often a
    // term occurs, its weight stays below 2.2. How many other documents hold the term plays no
    // part.
    const share = terms.reduce((sum, term) => sum + weightOf(counts.get(term) ?? 0, words.length), 0)
    return {
      id: id(document.id) || `doc-${place}`,
      text: text(body, 1200),
      score: share + 1.5 * entityMatches,
      entityMatches,
    }
  })
  const items = bestFirst(ranked).slice(0, within(1, 100, 20)(input.limit))
  return ready({ items, method: 'bm25-plus-entity-match', embeddingsUsed: false }, 'ranked')
}

/** Only what the user picked goes along with a turn, and only as far as there is room. */
function selectPerTurnMemoryContextR15(given?: Given<'candidates' | 'selectedIds' | 'maxChars'>) {
  // Room is given out in the order of the candidates, not of selectedIds, so a caller who wants
  // some memories favoured must put them first.
  const input = recordOf(given)
  const picked = ids(input.selectedIds, 100)
  const maxChars = within(1000, 30_000, 12_000)(input.maxChars)
  let usedChars = 0
  const candidates = records(input.candidates, 200)
    .map((memory) => ({
      id: id(memory.id),
      title: text(memory.title, 180),
      text: text(memory.text, 3000),
      scope: text(memory.scope, 40),
    }))
    .filter((memory) => memory.id && memory.text)
    .map((memory) => {
      // A picked memory that doesn't fit is passed over, and later, shorter ones may still get in.
      // With room for 1000 and picked texts of 600, 500 and 300, the first and third are selected
      // and usedChars ends at 900. This relies on map running in order, since usedChars changes
      // along the way. Titles aren't counted.
      const selected = picked.includes(memory.id) && usedChars + memory.text.length <= maxChars
      if (selected) usedChars += memory.text.length
      return { ...memory, selected }
    })
  // The full list goes back beside the selection, so a picked memory that found no room can be
  // seen with selected set to false.
  return ready({ selected: candidates.filter(({ selected }) => selected), candidates, usedChars, maxChars }, 'selected')
}

export const memory = {
  searchChatsAndMemorySemanticallyR15,
  runGraphBackedMemoryRetrievalR15,
  recallSemanticSavedMemoryR15,
  recallAutoMemoryNotesR15,
  fuseBm25EntityMemorySearchR15,
  selectPerTurnMemoryContextR15,

  searchAgentSessionMemoryR15: row({
    adapter: 'searchAgentSessionMemory',
    reads: { query: upTo(1000), sessionIds: upToIds(100), limit: within(1, 30, 10) },
    absent: 'The log of agent sessions is not available.',
  }),

  manageEpisodicMemoryR15: row({
    adapter: 'manageEpisodicMemory',
    reads: {
      action: textOr('query', 20),
      episode: (value) => cloneAll(record(value)),
      query: upTo(1000),
      consented: isYes,
    },
    whole: ['episode'],
    absent: 'The store of episodes is not available.',
  }),

  queryVideoMemoryR15: row({
    adapter: 'queryVideoMemory',
    reads: { videoRef: id, query: upTo(1000) },
    needs: [needs(['videoRef', 'query'], 'A video reference and question are required.')],
    fixed: { requireSourceTimestamps: true },
    absent: 'The index of videos is not available.',
  }),
}
