import type { Parameters } from '#connectors/ask-service'
import type { GeneralRead, Opened } from '#connectors/general-reads'
import { entriesIn, firstOf, foremost, isWhole } from '#connectors/result-for-models'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import type { ToolOutcome } from '#tools/native'

/** What a service has told, and how a model hears of it. Without a result nothing could be read. */
export interface Read {
  result?: unknown
  /** What the service was asked for. */
  params?: Parameters
  tell(heading?: string, result?: unknown): Promise<ToolOutcome>
}

/** Reads at the service that is looked into, unless another is named. */
export type Ask = (op: string, inputs: Parameters, service?: string) => Promise<Read>

/** `lookBack`: nothing was found there, or nothing could be read. */
interface Looked {
  outcome: ToolOutcome
  lookBack?(): Promise<ToolOutcome>
}

type Sought = Omit<GeneralRead, 'list'> & { list?: GeneralRead['list'] | undefined }

/** Beside what was found by its words, enough of the others to see that it's the one. */
const fewOthers = 10
const mostWaited = PATIENCE.relay.look / 2
/** Of so few, the first is read whole, whatever it is called. */
const fewFound = 3

/**
 * Looks for what a question needs. What is listed as a whole needs no search. Where it isn't, a service searches for the
 * words, and for fewer of them until it finds something: what lies months ahead stands in no list of what comes next.
 */
export async function lookFor(read: Sought, words: string, question: string, ask: Ask): Promise<Looked> {
  const begun = Date.now()
  const listed = read.list && (await ask(read.op, read.list(words, question)))
  const isEnough = (result: unknown) => isWhole(result) && !read.isShort?.(words, question)
  if (listed && listed.result === undefined) return unread(listed)
  if (listed && isEnough(listed.result)) return { outcome: await listed.tell() }
  let nothing: Read | undefined
  for (const { about, params } of read.searches?.(words, question) ?? []) {
    // Where something is silent, each search would wait for it anew.
    if (Date.now() - begun > mostWaited) break
    const found = await ask(read.op, params)
    if (found.result === undefined) return listed ? { outcome: await listed.tell() } : unread(found)
    nothing ??= found
    const entries = entriesIn(found.result).map(recordOf)
    if (entries.length === 0) continue
    const [one, inFull] = read.opens ? wholeOne(entries, about, read.opens) : []
    const opened = inFull && (await ask(inFull.op, inFull.inputs, inFull.service))
    const outcome = joined([
      await found.tell(about && `Found with “${about}”:`),
      ...(opened ? [await opened.tell(`“${one}” says:`)] : []),
      ...(listed ? [await besides(listed)] : []),
    ])
    return { outcome }
  }
  // What it can't search it has given as a whole, of which a model sees the beginning.
  if (listed && !read.searches) return { outcome: await listed.tell('', foremost(listed.result, isCalled(words))) }
  if (listed) return { outcome: await listed.tell() }
  const outcome = await nothing!.tell()
  const lookBack = async () => {
    const latest = read.latest && (await ask(read.op, read.latest))
    const isThere = latest && entriesIn(latest.result).length > 0
    return isThere
      ? latest.tell(`Nothing there holds “${words}”. What came last there may be called something else:`)
      : outcome
  }
  return { outcome, lookBack }
}

async function unread({ tell }: Read): Promise<Looked> {
  const outcome = await tell()
  return { outcome, lookBack: async () => outcome }
}

/** What was found in several places. Only where none has anything, a model reads what came last there. */
export async function foundIn(places: readonly Looked[]): Promise<ToolOutcome> {
  const isNowhere = places.every(({ lookBack }) => lookBack)
  return joined(await Promise.all(places.map(({ outcome, lookBack }) => (isNowhere ? lookBack!() : outcome))))
}

/** Whoever counts what is there needs all of it. */
const besides = ({ result, tell }: Read) =>
  isWhole(result) ? tell('All that is listed there:') : tell('What comes first there:', firstOf(result, fewOthers))

const nameOf = ({ name, subject, title, fields }: Record<string, unknown>) =>
  textOf(name ?? subject ?? title ?? recordOf(fields).Title)

/** Whether one of the words stands in its name. */
function isCalled(about: string): (entry: Record<string, unknown>) => boolean {
  const words = about.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []
  return (entry) => words.some((word) => nameOf(entry).toLowerCase().includes(word))
}

/** The one that is called so, or the first of few. */
function wholeOne(
  entries: readonly Record<string, unknown>[],
  about: string,
  opens: NonNullable<GeneralRead['opens']>,
): [name: string, Opened | null] | [] {
  const isCalledSo = isCalled(about)
  // The text of a single mail has come with it.
  if (entries.length === 1 && entries[0]!.body) return []
  const one = entries.find(isCalledSo) ?? (entries.length <= fewFound ? entries[0] : undefined)
  return one ? [nameOf(one), opens(one)] : []
}

/** As one answer. */
function joined([first, ...others]: readonly ToolOutcome[]): ToolOutcome {
  const all = [first!, ...others]
  const both = (part: 'output' | 'results') =>
    all
      .map((one) => one[part])
      .filter(Boolean)
      .join('\n\n')
  const writtenBy = all.flatMap((one) => one.writtenBy ?? [])
  const readFrom = all.flatMap(({ shows }) => shows?.readFrom ?? [])
  const shows = readFrom.length > 0 ? { ...first!.shows, readFrom } : first!.shows
  return { ...first!, output: both('output'), results: both('results'), writtenBy, shows }
}
