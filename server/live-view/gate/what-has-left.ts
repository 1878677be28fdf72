import { sentencesIn } from '#rules/pages/read-request'
import type { SentSending } from '#rules/wire/live-view-routes'

/** What has left a page, what its site has answered, and who else waits for that answer. */
export interface Departures {
  /** Lets it out and keeps what its site answers. Null when the page has given up meanwhile. */
  send(waiting: Waiting, content: string, told: Told): Promise<Gone | null>
  /** The same is sent once more, and gets the answer of the first. */
  follow(one: Gone, copy: Waiting): void
  /** The same has left for the latest press, after a yes. */
  deed(content: string): Gone | undefined
  hasDeeds(): boolean
  /** The same for any press since the user has had the page. */
  before(content: string): Gone | undefined
  /** The latest that has left for that press after a yes. */
  ofPress(pressedAt: number): Gone | undefined
  /** Anything has left for that press after a yes, except for what only shows something. */
  hasOrdered(pressedAt: number): boolean
  /** Another press begins. */
  begin(): void
  /** The user has the page. */
  forget(): void
  /** The latest of all. */
  all(): SentSending[]
}

/** Something that a page has sent, and that has not left yet. */
export interface Waiting {
  /** False when the page has given up meanwhile. Whoever lets it out tells `out` what the site has answered. */
  letOut(out?: Out): Promise<boolean>
  drop(): void
  /**
   * Only there where the whole page stands still until this is answered. True once the browser has failed it for that reason. Then the control is pressed once
   * more after the answer.
   */
  isLost?(): boolean
  /** Gives the page what its other copy was answered, so that nothing is done twice. */
  answerWith?(answer: Answer): void
}

export interface Answer {
  responseCode: number
  responseHeaders: { name: string; value: string }[]
  /** Base64. */
  body: string
}

export interface Out {
  /** The user has said yes to it. */
  isDeed: boolean
  /**
   * 0 where a site can't answer. The first counts: what follows is where it has led. An answer made of data is heard whole,
   * since it may look like a yes and say no.
   */
  hear(status: number, text?: string): void
  /** No answer has come: whether it has arrived, nobody knows. */
  fail(): void
  answer(answer: Omit<Answer, 'responseCode'>): void
}

export interface Gone extends SentSending, Told {
  copies: Waiting[]
  answer?: Answer
  answeredAt?: number
}

/** What is known of a sending before it has left. */
export type Told = Pick<SentSending, 'id' | 'label' | 'to' | 'weight' | 'question' | 'isLink' | 'isShown'> & {
  pressedAt: number
}

const mostSent = 30

/** A server in between has given up waiting, or the site has broken down. It may have taken the order all the same. */
const leavesOpen = (status: number) => status === 408 || status >= 500

/** The type of an answer that programs read. */
export const data = /[/+]json/
/** How sites say no in an answer that looks like a yes. */
const refusal =
  /"(?:\w*[eE]rrors?|exception)"\s*:\s*(?!null|false|0|""|\[\s*\]|\{\s*\})|"(?:ok|success|successful|isSuccess)"\s*:\s*false|"(?:status|result|state)"\s*:\s*"(?:error|fail|declin|reject|refus|denied)/i

export function openDepartures(): Departures {
  const done = new Map<string, Gone>()
  const known = new Map<string, Gone>()
  let sent: Gone[] = []
  return {
    send(waiting, content, told) {
      const one: Gone = { ...told, status: null, isTaken: false, says: '', copies: [] }
      let responseCode = 200
      const out: Out = {
        isDeed: told.weight === 'deed',
        hear(status, text = '') {
          if (one.status !== null) return
          const isTaken = status < 400 && !refusal.test(text.slice(0, 5000))
          responseCode = status || responseCode
          Object.assign(one, { status: leavesOpen(status) ? 0 : status, isTaken, says: sentencesIn(text) })
        },
        fail() {
          one.status ??= 0
          one.answeredAt = Date.now()
          for (const copy of one.copies.splice(0)) copy.drop()
        },
        answer(given) {
          const answer = { ...given, responseCode }
          Object.assign(one, { answer, answeredAt: Date.now() })
          for (const copy of one.copies.splice(0)) copy.answerWith?.(answer)
        },
      }
      sent = [...sent, one].slice(-mostSent)
      if (told.weight === 'deed') for (const all of [done, known]) all.set(content, one)
      return waiting.letOut(out).then((isOut) => {
        if (isOut) return one
        sent = sent.filter((other) => other !== one)
        done.delete(content)
        known.delete(content)
        return null
      })
    },
    follow(one, copy) {
      if (!copy.answerWith || (one.answeredAt && !one.answer)) copy.drop()
      else if (one.answer) copy.answerWith(one.answer)
      else one.copies.push(copy)
    },
    deed: (content) => done.get(content),
    hasDeeds: () => done.size > 0,
    before: (content) => known.get(content),
    hasOrdered: (pressedAt) => sent.some((one) => one.weight === 'deed' && one.pressedAt === pressedAt && !one.isShown),
    ofPress: (pressedAt) => sent.findLast((one) => one.weight === 'deed' && one.pressedAt === pressedAt),
    begin: () => done.clear(),
    forget: () => known.clear(),
    all: () => sent.map(({ copies, answer, answeredAt, pressedAt, ...shown }) => shown),
  }
}
