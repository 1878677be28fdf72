import { sumIn } from '#rules/money'
import { judge, type Press } from '#rules/pages/deeds'
import { questionOf, tell } from '#rules/pages/question'
import { contentOf, kindOf, type Sending, sentencesIn } from '#rules/pages/sending'
import type { HeldAnswered, HeldSending, SentSending } from '#rules/wire/live-view-routes'
import { openRefusals } from './refusals'

/**
 * Weighs what a page wants to send, and keeps what may change something until the user has answered. How a page is made
 * to wait is each browser's own affair: this serves the one of the server, and the extension in the user's Chrome.
 */
export interface Scales {
  /** Before each thing that the assistant does: what the page sends from then on comes of it. */
  begin(press: Press): void
  /** The user has the page: nothing waits there, and what has waited is not sent. */
  leave(): void
  /** Kinds that the page has sent by itself before anybody could listen. */
  learn(habits: readonly string[]): void
  /** Another document has come. What it sends before anybody has pressed there is its own affair. */
  arrive(): void
  weigh(it: Sending, waiting: Waiting): void
  held(): HeldSending[]
  /** The latest that the user was asked about, and those that fill a cart. */
  sent(): SentSending[]
  /** "again": the page had given up, so the control has to be pressed once more, which asks nothing. */
  answer(id: number, say: Say): Promise<HeldAnswered['came']>
}

/** "later": the user has said something else, and may be asked again. */
export type Say = 'yes' | 'no' | 'later'

/** Something that a page has sent, and that has not left yet. */
export interface Waiting {
  /** False when the page has given up meanwhile. Whoever lets it out tells `out` what the site has answered. */
  letOut(out?: Out): Promise<boolean>
  drop(): void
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
  /**
   * 0 where a site can't answer. The first counts: what follows is where it has led. An answer made of data is heard whole,
   * since it may look like a yes and say no.
   */
  hear(status: number, text?: string): void
  /** No answer has come: whether it has arrived, nobody knows. */
  fail(): void
  answer(answer: Omit<Answer, 'responseCode'>): void
}

interface Kept extends HeldSending {
  told: Told
  content: string
  /** The origin of the page that was pressed. */
  site: string
  /** Its copies: a page that gets no answer sends the same again. */
  waiting: Waiting[]
}

interface Gone extends SentSending, Told {
  copies: Waiting[]
  answer?: Answer
  answeredAt?: number
}

/** What is known of a sending before it has left. */
type Told = Pick<SentSending, 'id' | 'label' | 'to' | 'weight' | 'question' | 'isLink' | 'isDoubtful'> & {
  pressedAt: number
}

type Cause = Press & { at: number }

/** After so many milliseconds the label of a control says nothing about what is sent. */
const late = 3000
/** So long a page may send a second time what was answered already. */
const copies = 3000
const most = { sent: 30, habits: 1000 }

/** Of an answer, by its type. */
export const data = /[/+]json/
/** How sites say no in an answer that looks like a yes. */
const refusal =
  /"(?:errors?|exception)"\s*:\s*(?!null|false|0|""|\[\s*\]|\{\s*\})|"(?:ok|success)"\s*:\s*false|"status"\s*:\s*"(?:error|fail)/

/** One for all pages, so that two of them never mean the same. */
let lastId = 0

function nextId(): number {
  lastId += 1
  return lastId
}

export function openScales(
  addressNow: () => string,
  onHeld: () => void,
  firstId?: number,
  refusals = openRefusals(),
): Scales {
  lastId = firstId ?? lastId
  let press: Cause | null = null
  /** Of the document before: a page that is left may send its last word then. */
  let left: Cause | null = null
  let isUsers = false
  const habits = new Set<string>()
  let held: Kept[] = []
  /** A yes holds for what was shown, whoever sends it in the end, and once: by its content, the number of the question. */
  const passes = new Map<string, { id: number; question: string }>()
  let done = new Map<string, Gone>()
  let sent: Gone[] = []
  /** What has become of each thing that was let out since the user has had the page. */
  const known = new Map<string, Gone>()
  const denied = new Set<string>()
  const refuse = ({ content, told, site }: Kept) =>
    refusals.add({ content, label: told.label, site, at: told.pressedAt })

  function note(it: Sending): void {
    if (habits.size < most.habits) habits.add(kindOf(it))
  }

  function send(waiting: Waiting, content: string, told: Told, isStep = false): Promise<boolean> {
    const one: Gone = { ...told, status: null, isTaken: false, says: '', copies: [] }
    const out: Out = {
      hear(status, text = '') {
        if (one.status === null)
          Object.assign(one, {
            ...{ status, isTaken: status < 400 && !refusal.test(text.slice(0, 5000)) },
            says: sentencesIn(text),
          })
      },
      fail() {
        one.status ??= 0
      },
      answer(given) {
        const answer = { ...given, responseCode: one.status || 200 }
        Object.assign(one, { answer, answeredAt: Date.now() })
        for (const copy of one.copies.splice(0)) copy.answerWith?.(answer)
      },
    }
    sent = [...sent, one].slice(-most.sent)
    if (told.weight === 'deed') done.set(content, one)
    if (told.weight === 'deed' || isStep) known.set(content, one)
    return waiting.letOut(out).then((isOut) => {
      if (isOut) return true
      sent = sent.filter((other) => other !== one)
      done.delete(content)
      known.delete(content)
      return false
    })
  }

  function follow(before: Gone, copy: Waiting): void {
    if (!copy.answerWith) copy.drop()
    else if (before.answer) copy.answerWith(before.answer)
    else before.copies.push(copy)
  }

  function weigh(it: Sending, waiting: Waiting, isSettled = false): void {
    const content = contentOf(it)
    const no = refusals.find(content)
    // The next press on the same control may mean it once more, and whoever goes to an address himself does.
    const isMeant = press ? press.label === no?.label && press.at !== no.at : it.way === 'page' && it.method === 'GET'
    if (no && !isMeant) return void waiting.drop()
    const cause = press ?? (left && mayStillSend(left, it) ? left : null)
    if (!cause) {
      if (!isUsers) note(it)
      return void waiting.letOut()
    }
    const hasLedOn = placeOf(addressNow()) !== placeOf(cause.page.url)
    const judgeIf = (hasLedOn: boolean) =>
      judge(it, { ...cause, hasLedOn, isLate: Date.now() - cause.at > late }, habits)
    const verdict = judgeIf(hasLedOn)
    // The same step once more, after another press: it wasn't one that leads on.
    const isRepeated = verdict.weight === 'step' && (known.get(content)?.pressedAt ?? cause.at) !== cause.at
    const weight = isRepeated ? 'deed' : verdict.weight
    // The browser may tell of a new address a moment after what the new page asks for.
    if (!isSettled && !hasLedOn && !isRepeated && weight === 'deed' && judgeIf(true).weight !== 'deed')
      return void setTimeout(() => weigh(it, waiting, true), settling)
    // Where an answer leads is no new deed.
    if (weight !== 'deed' || (it.method === 'GET' && done.size > 0)) {
      if (hasLedOn) note(it)
      if (weight === 'noise' || it.method === 'GET') return void waiting.letOut()
      const told: Told = {
        ...whatOf(it, cause),
        id: nextId(),
        weight: weight === 'deed' ? 'look' : weight,
        question: '',
      }
      return void send(waiting, content, told, weight === 'step')
    }
    const before = done.get(content)
    if (before && !(before.answeredAt && Date.now() - before.answeredAt > copies)) return void follow(before, waiting)
    // Nobody has pressed anything since: the page only goes on with what was let out.
    if (before?.isTaken) return void waiting.letOut()
    const asked = tell(it, cause)
    const question = questionOf(asked)
    const given = passes.get(content)
    passes.delete(content)
    // A price that has risen since was no part of it.
    const pass = given && asked.lines.every((line) => given.question.includes(sumIn(line))) ? given.id : undefined
    const isLink = it.way === 'page' && it.method === 'GET' && asked.does === 'acts'
    const told: Told = {
      ...whatOf(it, cause),
      ...{ id: pass ?? nextId(), weight: 'deed', question },
      ...(isLink && { isLink }),
      ...(verdict.isDoubtful && { isDoubtful: true as const }),
    }
    if (pass !== undefined) return void send(waiting, content, told)
    const same = held.find((one) => one.content === content)
    if (same) same.waiting.push(waiting)
    else {
      held.push({
        ...{ told, id: told.id, label: cause.label, question, asked, content, waiting: [waiting] },
        site: new URL(cause.page.url || it.url).origin,
        ...(verdict.isDoubtful ? { kind: `${cause.label} ${kindOf(it)}`, isForAll: true } : { kind: kindOf(it) }),
        ...(known.has(content) && { before: fateOf(known.get(content)!) }),
        ...(denied.has(content) && { before: 'denied' }),
      })
    }
    onHeld()
  }

  return {
    begin(now) {
      // What a press has begun may leave while the next field is filled in.
      // What stood there before that press has nothing to do with it.
      const isLedTo = press && press.page.url === now.page.url && !press.page.text.includes(now.around || now.label)
      const before = isLedTo ? press!.around : ''
      press =
        now.isTyping && press ? { ...press, isTyping: true, filled: now.filled } : { ...now, before, at: Date.now() }
      isUsers = false
      done = new Map()
    },
    leave() {
      press = null
      left = null
      isUsers = true
      passes.clear()
      known.clear()
      denied.clear()
      for (const one of held.splice(0)) {
        // Nothing speaks for a deed there, and nobody has said no.
        if (!one.isForAll) refuse(one)
        for (const copy of one.waiting) copy.drop()
      }
    },
    learn(kinds) {
      for (const kind of kinds) habits.add(kind)
    },
    arrive() {
      left = press && { ...press, at: Date.now() }
      press = null
      isUsers = false
    },
    weigh,
    held: () => held.map(({ told, content, site, waiting, ...shown }) => shown),
    sent: () => sent.map(({ copies, answer, answeredAt, pressedAt, ...shown }) => shown),
    async answer(id, say) {
      const one = held.find((other) => other.id === id)
      if (!one) return 'dropped'
      held = held.filter((other) => other !== one)
      const { content, told, waiting } = one
      if (say !== 'yes') {
        if (say === 'no') denied.add(content)
        refuse(one)
        for (const copy of waiting) copy.drop()
        return 'dropped'
      }
      refusals.drop(content)
      // One yes lets out one: the latest that still waits. The others hear what it was answered.
      while (waiting.length > 0) {
        if (!(await send(waiting.pop()!, content, told))) continue
        for (const copy of waiting) follow(done.get(content)!, copy)
        return 'out'
      }
      passes.set(content, { id, question: told.question })
      return 'again'
    },
  }
}

/** In milliseconds. */
const settling = 250

/** A page that is left says its last word then. The next one may send what was pressed before, unless a mere link has led there. */
function mayStillSend({ kind, label, page, at }: Cause, { way, method, url }: Sending): boolean {
  const isNear = URL.canParse(page.url) && new URL(page.url).host === new URL(url).host && Date.now() - at < late
  const isLink = kind === 'open' || page.elements?.some(({ text, href }) => href && text === label)
  return isNear && (way === 'beacon' || (method !== 'GET' && !isLink))
}

const whatOf = ({ url }: Sending, { label, at }: Cause) => ({ label, to: new URL(url).host, pressedAt: at })

const fateOf = ({ status, isTaken }: Gone) => (isTaken ? 'taken' : status ? 'refused' : 'unclear')

/** A part of the same page has no address of its own, but many apps keep theirs behind the #. */
const placeOf = (url: string) => url.replace(/#(?![/!]).*$/, '')
