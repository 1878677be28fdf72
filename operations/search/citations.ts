/*
 * Turns loose lists of sources and citations into records of fixed shape for display. Each builder
 * refuses input that is not a list, numbers the entries, cuts their texts to length and drops
 * those that lack what the reader needs. Nothing is drawn or fetched here: the results only name
 * who is to render them.
 */
import type { Given } from '#operations/kit/read'
import { address, first, invalid, ready, text } from '#operations/search/frame'
import { isRecord, recordOf } from '#rules/record'

/** Who draws what is made here. */
const renderTarget = 'web/chat/messages'

/** The records of a list, each with the place that it has in it: an entry that is dropped leaves its number free. */
function numbered(value: unknown, most: number): [entry: Record<string, unknown>, place: number][] {
  // For a record, a string and another record the places are 1 and 3. The limit counts entries
  // before the others are dropped, so a record beyond it does not move up.
  return first(value, most).flatMap((entry, index) => (isRecord(entry) ? [[entry, index + 1]] : []))
}

function buildWebSearchSourceAnnotationsR13(input: Given<'sources'>) {
  const { sources: given } = recordOf(input)
  if (!Array.isArray(given)) return invalid('A source list is required.')
  // An entry without an id is named after its place, such as source-3. One whose address comes out
  // empty is dropped only after that, so the ids of the rest do not shift.
  const sources = numbered(given, 100)
    .map(([source, place]) => ({
      id: text(source.id || `source-${place}`, 120),
      title: text(source.title, 300),
      url: address(source.url),
      quotedSpan: text(source.quotedSpan || source.quote, 1200),
      sourceType: 'web',
      annotationRequired: true,
    }))
    .filter(({ url }) => url)
  const chatCoreMethod = 'streamResolvedCitationMarkerR9'
  const data = { sources, renderTarget, chatCoreMethod, renderingRequired: true }
  // A list without a usable source still succeeds; only the status tells it apart.
  return ready(sources.length > 0 ? 'annotations-ready' : 'no-valid-sources', data)
}

/**
 * A file needs no web address here: a title or a fileRef is enough to stay. Any page that is not a
 * whole number above zero becomes null.
 */
function buildRelevantFileSourcesPanelR13(input: Given<'sources'>) {
  const { sources: given } = recordOf(input)
  if (!Array.isArray(given)) return invalid('A file-source list is required.')
  const sources = numbered(given, 100)
    .map(([source, place]) => ({
      id: text(source.id || `file-source-${place}`, 120),
      title: text(source.title || source.fileName, 300),
      page: Number.isInteger(source.page) && (source.page as number) > 0 ? (source.page as number) : null,
      excerpt: text(source.excerpt, 1200),
      fileRef: text(source.fileRef, 240),
    }))
    .filter(({ title, fileRef }) => title || fileRef)
  // The status is the same for an empty panel, so a caller has to look at sources itself.
  return ready('sources-ready', { title: 'Relevant sources', sources, renderTarget, renderingRequired: true })
}

/** One sentence of an answer, and the words of the source that bear it out. */
function buildSentenceLevelResearchCitationsR13(input: Given<'citations'>) {
  const { citations: given } = recordOf(input)
  if (!Array.isArray(given)) return invalid('Sentence citations are required.')
  // Sentence and quote are trimmed before the filter, so one of blanks alone counts as missing.
  // Address, quote and sentence must all be there, or the citation is dropped.
  const citations = numbered(given, 300)
    .map(([citation, place]) => ({
      id: text(citation.id || `cite-${place}`, 120),
      sentence: text(citation.sentence, 1000).trim(),
      sourceTitle: text(citation.sourceTitle || citation.title, 300),
      url: address(citation.url),
      quotedSpan: text(citation.quotedSpan || citation.quote, 1200).trim(),
      tapTarget: 'source-span',
    }))
    .filter(({ url, quotedSpan, sentence }) => url && quotedSpan && sentence)
  return ready(citations.length > 0 ? 'citations-ready' : 'no-valid-citations', { citations })
}

export const citations = {
  buildWebSearchSourceAnnotationsR13,
  buildRelevantFileSourcesPanelR13,
  buildSentenceLevelResearchCitationsR13,
}
