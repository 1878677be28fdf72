import type { Piece } from './piece'
import type { Answered, Outcome } from './try-models'

type Pieces = AsyncIterable<Piece>
type Begin = (signal: AbortSignal) => Promise<Outcome<Pieces>>

interface Lasting {
  outcome: Promise<Outcome<Pieces>>
  stop: AbortController
  pieces: Piece[]
  /** Settles with the next piece, and with the end. */
  news: Promise<void>
  tell: () => void
  end?: 'whole' | { thrown: unknown }
  readers: number
  timer?: ReturnType<typeof setTimeout>
}

/** As long as a phone is put away for, or a model at home writes at one file. */
const usualPatience = 10 * 60_000
const most = 100

export interface LastingAnswers {
  /** The answer under this name from its beginning: the one that is already being written, or else a new one. */
  take(name: string, begin: Begin, reader: AbortSignal): Promise<Outcome<Pieces>>
  /** It has been read, or nobody wants it any more. */
  forget(name: string): void
}

/**
 * Answers that outlast their reader. A page that is reloaded or a phone that sleeps asks the same again, and a model
 * that serves one request at a time would have to begin anew. Whoever has got it all says so.
 */
export function lastingAnswers(patienceMs: number = usualPatience): LastingAnswers {
  const answers = new Map<string, Lasting>()

  function begin(name: string, ask: Begin): Lasting {
    const stop = new AbortController()
    const answer: Lasting = { outcome: ask(stop.signal), stop, pieces: [], ...nextNews(), readers: 0 }
    answers.set(name, answer)
    if (answers.size > most) forget(answers.keys().next().value!)
    answer.outcome.then(
      async (outcome) => {
        if ('reply' in outcome) await gather(answer, outcome)
        // Whoever asks again wants another one.
        const isWorthKeeping = answer.end === 'whole' && answer.pieces.some(({ content }) => content?.trim())
        if (!isWorthKeeping) drop(name, answer)
      },
      () => drop(name, answer),
    )
    return answer
  }

  function drop(name: string, answer: Lasting): void {
    clearTimeout(answer.timer)
    if (answers.get(name) === answer) answers.delete(name)
  }

  function forget(name: string): void {
    const answer = answers.get(name)
    if (!answer) return
    drop(name, answer)
    answer.stop.abort()
  }

  return {
    async take(name, ask, reader) {
      // One that is still silent may never come, and nothing of it is lost.
      if (answers.get(name)?.pieces.length === 0) forget(name)
      const answer = answers.get(name) ?? begin(name, ask)
      clearTimeout(answer.timer)
      answer.readers += 1
      const leave = () => {
        answer.readers -= 1
        if (answer.readers > 0 || answers.get(name) !== answer) return
        answer.timer = setTimeout(() => forget(name), patienceMs).unref()
      }
      if (reader.aborted) leave()
      else reader.addEventListener('abort', leave, { once: true })
      const outcome = await answer.outcome
      if (!('reply' in outcome)) return outcome
      return { ...outcome, reply: read(answer, reader) }
    },
    forget,
  }
}

function nextNews(): Pick<Lasting, 'news' | 'tell'> {
  let tell = () => {}
  const news = new Promise<void>((told) => {
    tell = told
  })
  return { news, tell }
}

async function gather(answer: Lasting, { reply }: Answered<Pieces>): Promise<void> {
  const next = (change: () => void) => {
    change()
    const { tell } = answer
    Object.assign(answer, nextNews())
    tell()
  }
  try {
    for await (const piece of reply) next(() => answer.pieces.push(piece))
    next(() => Object.assign(answer, { end: 'whole' }))
  } catch (thrown) {
    next(() => Object.assign(answer, { end: { thrown } }))
  }
}

async function* read(answer: Lasting, reader: AbortSignal): AsyncGenerator<Piece> {
  const left = new Promise<void>((leave) => reader.addEventListener('abort', () => leave(), { once: true }))
  for (let place = 0; !reader.aborted; ) {
    if (place < answer.pieces.length) {
      yield answer.pieces[place]!
      place += 1
    } else if (answer.end) {
      if (answer.end === 'whole') return
      throw answer.end.thrown
    } else {
      await Promise.race([answer.news, left])
    }
  }
}
