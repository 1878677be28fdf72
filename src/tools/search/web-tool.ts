import { state } from '#core/state'
import { pinnedModel76 } from '#models/catalogue'
import { readsLittle } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { cut, oneLine } from '#rules/text'
import { homeTown, whichTown } from '#tools/live/places'
import type { ToolAnswer, ToolRun } from '#tools/look-ups'
import { type Miss, nobodyAnswered } from '#tools/outside/sources'
import { findTable } from '#tools/search/league-table'
import { type Searched, type SearchWishes, search, searchAll } from '#tools/search/web'
import { said } from '#wishes/said'

const usual = { results: 8, letters: 500 }
const little = { results: 5, letters: 300 }

/** A table may also be periodic, or stand in a kitchen. */
const asksForTable =
  /\b(?:standings|tabellenstand)\b|bundesligatabelle|tabelle der \p{L}*liga\b|(?:league|liga|serie a|ligue 1|football|soccer)\b.{0,40}\b(?:table|tabelle|tabla|clasificación|classement|classifica)(?!\p{L})/iu

/** Searches the web for a model, which cites the results by their numbers. */
export async function toolWebSearch(
  asked: string,
  { signal, chatId }: ToolRun,
  wishes?: SearchWishes,
): Promise<ToolAnswer> {
  // A search engine would take the place of the server for that of the user.
  const near = said(asked).pieces.find(({ marks }) => marks.has('near'))?.text
  const town = near && homeTown()
  if (town === '') return { text: whichTown, status: 'empty' }
  const query = near ? asked.replace(near, /\p{Script=Han}/u.test(near) ? town! : `in ${town}`) : asked
  const wantsTable = asksForTable.test(query)
  const searched = await (wantsTable ? searchAll : search)(query, { ...wishes, signal, chatId })
  const { results, misses, declined } = searched
  if (declined) return { text: 'Web search was not shared for this question.', status: 'blocked' }
  if (results.length === 0) {
    return whyNothing(misses) ?? (webMiss(misses) ? unreachable : { text: `No web results found for "${query}".` })
  }
  const chat = state.chats[chatId ?? '']
  const most = chat && readsLittle(pinnedModel76() || pickedModel76(chat)) ? little : usual
  const shown = results.slice(0, most.results)
  // A line that begins with a number is a source, and no step of a recipe.
  const entries = shown.map(({ title, url, snippet }, at) => {
    return [`${at + 1}. ${oneLine(title)}`, url, cut(oneLine(snippet), most.letters)].filter(Boolean).join('\n')
  })
  const sources = shown.map(({ title, url, snippet }, at) => ({
    n: at + 1,
    title,
    url,
    snippet: snippet.slice(0, 170),
  }))
  const table = wantsTable ? await findTable(results, signal) : ''
  return { text: [...entries, table, whatIsMissing(searched)].filter(Boolean).join('\n\n'), sources }
}

const usedUp = 'The web search has used up its free allowance for now'
const isUsedUp = (misses: readonly Miss[]) => misses.some(({ why }) => why === 'used up')
const unreachable: ToolAnswer = { text: 'No search service could be reached.', status: 'unavailable' }

/** Null where somebody has looked, and found nothing. */
export function whyNothing(misses: Miss[]): ToolAnswer | null {
  if (isUsedUp(misses)) return { text: `${usedUp}.`, status: 'unavailable' }
  return nobodyAnswered({ misses }) ? unreachable : null
}

/** They know articles, and nothing of today. */
const encyclopedias = ['DuckDuckGo', 'Wikipedia']
const webMiss = (misses: readonly Miss[]) =>
  misses.find(
    ({ source, why }) => !encyclopedias.includes(source) && ['used up', 'timeout', 'unreachable'].includes(why),
  )

/** Otherwise it would seem that the web knows no more. */
function whatIsMissing({ from, misses }: Searched): string {
  if (!encyclopedias.includes(from) || !webMiss(misses)) return ''
  const why = isUsedUp(misses) ? usedUp : 'The web search did not answer'
  return `${why}, so only an encyclopedia was searched. Where it doesn't answer the question, say so, and why.`
}
