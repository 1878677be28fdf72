import type { Parameters } from '#connectors/call'
import type { GeneralRead, Opened } from '#connectors/general-reads'
import { entriesIn, firstOf, foremost, isWhole } from '#connectors/read-lines'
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
export async function lookFor(read: Sought, words: string, question: string, ask: Ask): Promise<ToolOutcome> {
  const begun = Date.now()
  const listed = read.list && (await ask(read.op, read.list(words, question)))
  const isEnough = (result: unknown) => isWhole(result) && !read.isShort?.(words, question)
  if (listed && (listed.result === undefined || isEnough(listed.result))) return listed.tell()
  let nothing: Read | undefined
  for (const { about, params } of read.searches?.(words, question) ?? []) {
    // Where something is silent, each search would wait for it anew.
    if (Date.now() - begun > mostWaited) break
    const found = await ask(read.op, params)
    if (found.result === undefined) return (listed ?? found).tell()
    nothing ??= found
    const entries = entriesIn(found.result).map(recordOf)
    if (entries.length === 0) continue
    const [one, inFull] = read.opens ? wholeOne(entries, about, read.opens) : []
    const opened = inFull && (await ask(inFull.op, inFull.inputs, inFull.service))
    return joined([
      await found.tell(about && `Found with “${about}”:`),
      ...(opened ? [await opened.tell(`“${one}” says:`)] : []),
      ...(listed ? [await besides(listed)] : []),
    ])
  }
  // What it can't search it has given as a whole, of which a model sees the beginning.
  if (listed && !read.searches) return listed.tell('', foremost(listed.result, isCalled(words)))
  return (listed ?? nothing)!.tell()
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
export function joined([first, ...others]: readonly ToolOutcome[]): ToolOutcome {
  const all = [first!, ...others]
  const both = (part: 'output' | 'results') =>
    all
      .map((one) => one[part])
      .filter(Boolean)
      .join('\n\n')
  return { ...first!, output: both('output'), results: both('results') }
}
