import type { Press } from '#rules/pages/press'
import { questionOf } from '#rules/pages/question-before-sending'
import { isMerePicture, unpack } from '#rules/pages/read-request'
import type { Said } from '#rules/pages/sent-all-the-time'
import { safely } from '#rules/text'
import type { Asked, SentSending } from '#rules/wire/live-view-routes'
import { openUnsaid } from '../../server/live-view/as-whom/unsaid'
import { type Cause, isChoiceKept, type KeptAway } from '../../server/live-view/gate/causes'
import { mayBeMade, openRequestGate } from '../../server/live-view/gate/may-be-sent'
import type { RequestGate } from '../../server/live-view/gate/request-gate'
import { drawnBeside } from '../../server/live-view/gate/said-lines'
import type { SayAhead } from '../../server/live-view/gate/waiting-questions'
import type { Out, Waiting } from '../../server/live-view/gate/what-has-left'
import { isThatControl, isUnanswered, openRefusals, type Refused } from '../../server/live-view/gate/what-was-refused'
import { openBeats } from '../../server/live-view/hold/beats'
import { shutPage } from '../../server/live-view/hold/hold-sockets'
import { besidesHere, wordsHere } from '../../server/live-view/seen/walk-page'
import { openCookies } from './cookies-here'
import { markOwn } from './hold-requests'
import { openKeptOut, type Refusal } from './kept-out'
import { openWaysOn } from './leads-on'
import { lineToPage, type OfPage, type Sent } from './line'
import { keepForNext, type Left, pageBefore, placeOfLeft, withLast } from './page-before'
import { whatShows } from './shows-anew'
import { openStored } from './stored-here'

/**
 * Weighs what the page wants to send while the assistant works there, and keeps what may change something elsewhere until the user has said yes. It runs
 * in each frame, apart from the page's own scripts: what it knows of other parts of the page, and of what was typed before, is none of theirs.
 */
export interface PageGate
  extends Pick<RequestGate, 'resting' | 'held' | 'sent' | 'hearYes' | 'stayed' | 'hasSaidMore'> {
  begin(press: Press, own: readonly Said[]): void
  /** What was pressed there last. */
  latest(): Cause | undefined
  /** The assistant reads the page that was opened for it. `mayRest`: what the page fetches all the time may wait unread. What that does after a while comes of this, until somebody does something there. */
  attend(opened: Press, own: readonly Said[], mayRest: boolean): void
  /**
   * False where somebody has to read first what stands there, or once the mouse `isReached`, what has come up with it. It is pressed once `answer`
   * says so.
   */
  mayPress(isReached: boolean, since?: readonly string[]): boolean
  /** For a part of the page that has come since the press. */
  weigh(sent: Sent, waiting: Waiting): void
  /** Its page has sent this past `hold.ts`. Without a `status` of its site, Chrome has stopped it (`wall.ts`). */
  meet(kind: string, method: string, url: string, text: string, status: number, isHabit: boolean): void
  answer(id: number, say: SayAhead): Promise<{ came: string; isLeaving: boolean; isToPress: boolean }>
  /** What the page has sent past `hold.ts`. */
  refused(): Refusal[]
  /** Its task is over, and nobody reads any more what the page wants to send. */
  rest(): void
  /** The tab is the user's alone again. Nobody would ask them any more, and many a page tells only later, or as it is left, what they have agreed to. */
  letGo(): void
}

/** In the site's own storage: what was refused, as marks. */
const placeOfRefused = 'vexoraRefused'
/** In milliseconds. What a press does at once may have to be pressed once more. */
const atOnce = 1000
/** Some sites wait with an order for as long as it can be undone. */
const mostUndone = 15_000
const atRest = 20_000
/** Sites send then what they have kept until the page is left. */
const asLeft = 100
const mostSent = 30
const mostSaid = 200
const mostReadings = 2

const page = globalThis as unknown as {
  vexoraGate?: PageGate
  vexoraIsShut?: boolean
  chrome: { runtime?: { id?: string; sendMessage(told: object): Promise<unknown> } }
}
if (!page.vexoraGate) page.vexoraGate = openGate()

function openGate(): PageGate {
  let drawn: string[] = []
  const tell = lineToPage(hearPage)
  Reflect.defineProperty(globalThis, 'vexoraDrawn', {
    get() {
      tell({ is: 'wants drawn' })
      return drawn
    },
  })
  const askExtension = (told: object) =>
    safely(() => page.chrome.runtime!.sendMessage(told), Promise.resolve(null)).catch(() => null)
  /** Once the extension was renewed or taken away, nobody weighs any more what the page sends. */
  let watching: ReturnType<typeof setInterval> | undefined
  /** What the page sends goes freely only once Chrome stops nothing any more. */
  async function shut(isShut: boolean, isLeft = false): Promise<void> {
    clearInterval(watching)
    if (isShut) watching = setInterval(() => page.chrome.runtime?.id || giveBack(), atOnce)
    const wasShut = page.vexoraIsShut === true
    shutPage(isShut)
    if (wasShut && !isShut && !isLeft) {
      tell({ is: 'shut', isShut: true, isUsers: true, isWary: false })
      await keptOut.open()
    }
    const isWary = refusals.all().some((no) => !isUnanswered(no))
    if (page.vexoraIsShut === isShut) tell({ is: 'shut', isShut, isUsers: !isShut, isWary })
  }
  const keep = (all: readonly Refused[]) =>
    safely(() => localStorage.setItem(placeOfRefused, JSON.stringify(all)), undefined)
  const refusals = openRefusals(
    safely(() => JSON.parse(localStorage.getItem(placeOfRefused) ?? '[]'), []),
    keep,
  )
  const keptOut = openKeptOut(refusals, askExtension)
  /** By what the user had just pressed when the page tried again what they have refused. Empty where it has done so by itself. */
  const triedAgain = new Map<string, string>()
  let pressedLast = ''
  const firstId = Math.floor(Math.random() * 1e9)
  /** Of a part of the page: what stands around it may say what is done there. */
  const wordsAround = () =>
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
    window === top ? [] : safely(() => [top!.document.body.innerText], [])
  const wordsThere = () => safely(() => wordsHere(gate.latest()?.place), '')
  const openFor = (keptBefore: readonly KeptAway[]) =>
    openRequestGate({
      ...{
        addressNow: () => location.href,
        wordsNow: async () => [wordsHere(), ...wordsAround()].join('\n'),
        isLoading: () => document.readyState === 'loading',
      },
      ...{ firstId, refusals, keptBefore },
      isBeat: ({ method, url }) => beats.has(method, url),
    })
  let beats = openBeats()
  let answers = 0
  const noteBeat = (url: string) => {
    const all = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    for (const { name, responseEnd } of all.slice(answers))
      if (responseEnd > 0) beats.answer('GET', name, performance.timeOrigin + responseEnd)
    answers = all.length
    beats.ask('GET', url)
  }
  let mayRest = false
  let gate = openFor([])
  let before: Left | null = null
  /** A press has led here. */
  let isLed = false
  let agreed: Asked | undefined
  let order: string | undefined
  let hasSaidBefore = false
  /** What stands in a field for passwords is struck out of all that is told of this page. */
  const unsaid = openUnsaid()
  const followSecrets = () => {
    const fields = document.querySelectorAll<HTMLInputElement>('input[type=password]')
    for (const [place, { value }] of fields.entries()) unsaid.follow(`${place}`, value)
  }
  addEventListener('input', followSecrets, true)
  const heldWithoutSecrets = () => {
    followSecrets()
    return unsaid.strike(gate.held())
  }
  /** How far the latest press has come. */
  let stage: 'none' | 'begun' | 'read' = 'none'
  /** Some pages say ever new things, and so often what comes up once the mouse is there is read. */
  let readingsLeft = 0
  /** They have come to a page that was only opened for them. */
  let isUsers = false
  /** Where the link leads that is about to be pressed. */
  let ahead: readonly string[] = []
  /** What comes of the latest press, the user doesn't want. */
  let isRefused = false
  /** They have said yes to something here, and to nothing no since. */
  let hasAgreed = false
  /** They have said no, and pressed nothing there since. What the page has kept until it is left they don't want either. */
  let isUnwanted = false
  let leavingAt = 0
  const noteLeaving = ({ type }: Event) => {
    if (type !== 'visibilitychange' || document.hidden) leavingAt = Date.now()
  }
  for (const type of ['beforeunload', 'pagehide', 'visibilitychange']) addEventListener(type, noteLeaving, true)
  let agreedTo = ''
  let agreedId = 0
  /** What the user has agreed to, and only Chrome has seen going. */
  let gone: SentSending | undefined
  const sent = () => {
    const own = gate.sent()
    const unseen = gone && !own.some(({ weight }) => weight === 'deed') ? [gone] : []
    return [...(before?.sent ?? []), ...own, ...unseen].slice(-mostSent)
  }
  const hasSaidMore = () => hasSaidBefore || gate.hasSaidMore()
  /** What stood there before the mouse came. */
  let still = ''
  /** As soon as the page is being left. */
  let left: Left | undefined
  let wasShut = false

  /** What has led here is known a moment later, and all that the page wants meanwhile waits. */
  let isKnown: Promise<void> | null =
    pageBefore(askExtension)
      ?.then(goOnWith)
      .catch(() => undefined)
      .then(goOn) ?? null
  function goOnWith(left: Left | null): void {
    before = left
    if (!before) return
    cookies.before = before.cookies
    gate = openFor(before.kept)
    gate.learn(before.said)
    beats = openBeats(before.beats)
    mayRest = before.mayRest
    gate.letRest(mayRest)
    if (!before.press) return
    gate.begin(before.press)
    gate.arrive()
    if (before.agreed) gate.hearYes(before.agreed)
    isLed = true
    agreed = before.agreed
    hasAgreed = agreed !== undefined
    agreedTo = agreed?.label ?? ''
    order = before.press.order
    hasSaidBefore = before.hasSaidMore
  }
  // What the page has sealed off has no way to its gate, and does what was pressed there.
  if (isSealedPart())
    isKnown = askExtension({ type: 'vexora-press' })
      .then((press) => press && gate.begin(press as Press))
      .then(goOn)
  function goOn(): void {
    isKnown = null
    if (stage === 'none') rest()
  }
  const cookies = openCookies()
  /** What nobody has agreed to has to go: whatever is asked for next would take it along. */
  function dropCookies(label = '', either: readonly string[] = [label]): void {
    for (const away of gate.kept())
      if (either.includes(away.cause.label) && isChoiceKept(away)) cookies.drop(away.text.split('=', 1)[0]!.trim())
  }

  function weigh(sent: Sent, waiting: Waiting): void {
    const whole =
      isWithin && stage === 'none' ? safely(() => (top as unknown as typeof page).vexoraGate, undefined) : null
    if (whole) return void whole.weigh(sent, waiting)
    const [way, method, url, text, headers] = sent
    const now = () => gate.weigh({ ...unpack(way, method, url, text, headers), cookies: cookies.since() }, waiting)
    if (isKnown !== null) void isKnown.then(now)
    else now()
  }

  const storedSince = openStored([placeOfRefused, placeOfLeft])
  const noteStored = () => {
    for (const text of storedSince()) gate.keep(text)
  }
  addEventListener('pagehide', () => {
    noteStored()
    const slim = ({ cause, text }: KeptAway) => ({
      cause: { ...cause, filled: [], page: { url: cause.page.url, text: '' } },
      text: text.slice(0, 2000),
    })
    const press = isRefused ? undefined : gate.latest()
    left = {
      at: Date.now(),
      ...{ sent: sent().filter(({ status }) => status !== null), hasSaidMore: hasSaidMore() },
      agreed,
      press: press && { ...press, filled: [], filledBefore: [] },
      kept: gate.kept().map(slim),
      said: gate.said().slice(-mostSaid),
      ...{ beats: beats.all(), mayRest },
      cookies: cookies.before,
    }
    keepForNext(left, askExtension)
    // Nobody could be asked any more, and what they have said yes to may only go now. All that was done since was read as harmless.
    wasShut = page.vexoraIsShut === true
    if (hasAgreed && ways.isRead()) void shut(false, true)
  })
  // The user may come back to it.
  addEventListener('pageshow', () => {
    if (left) void shut(wasShut)
    left = undefined
  })
  const noteLast = (url: string) => {
    if (!left || !hasAgreed) return
    left = withLast(left, agreedTo, firstId + left.sent.length, url)
    keepForNext({ ...left, hasSaidMore: true }, askExtension)
  }

  const outs = new Map<number, Out>()
  const givenUp = new Set<number>()
  function hearPage(told: OfPage): void {
    if (told.is === 'leaving') letLeave(told)
    else if (told.is === 'given up') givenUp.add(told.id)
    else if (told.is === 'answered') outs.get(told.id)?.hear(told.status, told.text)
    else if (told.is === 'kept') gate.keep(told.text, told.isCookie)
    else if (told.is === 'gone') noteLast(told.url)
    else if (told.is === 'drawn') drawn = told.lines
    else if (told.is === 'here') void shut(page.vexoraIsShut === true)
    // Many sites clear all that they have stored once somebody signs out, or their outbox is empty.
    else if (refusals.all().length > 0) keep(refusals.all())
  }
  function letLeave({ id, sending, canWait, isFetch, isAtOnce }: OfPage & { is: 'leaving' }): void {
    const [, method, url] = sending
    if (method === 'GET') noteBeat(url)
    // Many pages fetch a link ahead once the mouse is there. The site would get it twice, and has been asked for it once.
    if (isFetch && method === 'GET' && ahead.includes(url)) return void tell({ is: 'stays', id, isRefused: false })
    let isNow = true
    const refused = keptOut.refusalOf(sending)?.content
    const isPressed = keptOut.isOpen() && !page.vexoraIsShut
    if (refused) triedAgain.set(refused, isPressed && !triedAgain.has(refused) ? pressedLast : '')
    const isOfPress = !canWait && isMadeNow()
    const waiting: Waiting = {
      ...(!canWait && { isLost: () => !isNow }),
      async letOut(out) {
        const may = isNow || (canWait && !givenUp.has(id))
        isLost ||= isOfPress && !may
        if (out) outs.set(id, out)
        const isSocket = sending[0] === 'socket'
        // What was refused may go to the same address from a worker, and Chrome keeps that out.
        const isMarked = may && keptOut.refusedAt(method, url).length > 0
        const pass = { method, url: isMarked ? markOwn(url) : url, isSocket, isAgain: !may, isDeed: out?.isDeed }
        // What couldn't wait goes once its control is pressed again.
        const isToPass = !keptOut.isOpen() && (may ? !isAtOnce : !canWait)
        if (isToPass && method !== 'SEND') await askExtension({ type: 'vexora-pass', pass })
        if (may) tell({ is: 'let out', id, isToldOf: out !== undefined, isMarked })
        return may
      },
      drop: () => tell({ is: 'stays', id, isRefused: keptOut.refusalOf(sending) !== undefined }),
    }
    if (refused && isPressed) waiting.drop()
    else if (isUnwanted && Date.now() - leavingAt < asLeft) waiting.drop()
    else if (!isPressed) weigh(sending, waiting)
    else void waiting.letOut()
    isNow = false
  }

  /** What Chrome has stopped is gone, and its control has to be pressed once more. */
  let isLost = false
  let madeAt = 0
  const isMadeNow = () => stage !== 'none' && Date.now() - madeAt < atOnce
  function meet(kind: string, method: string, url: string, text: string, status: number, isHabit: boolean): void {
    if (status > 0) {
      const told = { id: agreedId, label: agreedTo, to: new URL(url).host, question: agreed ? questionOf(agreed) : '' }
      gone = { ...told, says: '', weight: 'deed', status, isTaken: status < 400 }
      return
    }
    if (kind === 'xmlhttprequest') {
      keptOut.note({ method, url, text })
    }
    // The page is the user's again, and only what they have refused is stopped.
    if (!keptOut.isNew() && keptOut.isOpen()) return void setTimeout(keptOut.letIn, atOnce, method, url)
    const isPicture = kind === 'image'
    const again = method === 'GET' ? whatShows(url) : []
    const isSaying = isPicture ? !isMerePicture(url, location.href) : kind === 'ping'
    // What has led here was pressed in the page before, and pressed again here, it would lead here for ever.
    const isOfPress = stage !== 'none' && Date.now() - (gate.latest()?.at ?? 0) < atOnce
    const way = kind === 'websocket' ? 'socket' : kind === 'sub_frame' ? 'page' : isSaying ? 'beacon' : 'request'
    weigh([way, method, url.replace(/^ws/, 'http'), text], {
      async letOut(out) {
        isLost ||= isOfPress && !isPicture && !isHabit && again.length === 0
        const pass = { method, url, isHabit, isSocket: way === 'socket', isAgain: true, isDeed: out?.isDeed }
        await askExtension({ type: 'vexora-pass', pass })
        for (const show of again) show()
        if (again.length > 0) out?.hear(0)
        return again.length > 0
      },
      drop: () => undefined,
    })
  }

  const ways = openWaysOn({ isShut: () => page.vexoraIsShut === true, weigh, part: () => gate.part() })

  const keepHere = (event: Event) => {
    ahead = []
    const [pressed] = event.composedPath()
    const link = pressed instanceof Element ? pressed.closest<HTMLAnchorElement>('a[target], area[target]') : null
    const isElsewhere = link && !/^(?:_self|_parent|_top)?$/.test(link.target)
    if (isElsewhere && page.vexoraIsShut) link.target = '_self'
  }
  addEventListener('click', keepHere, true)

  /** What the user presses leaves at once; what the page tries again by itself, when they have refused it, doesn't. */
  let resting: ReturnType<typeof setTimeout> | undefined
  /** What comes into a page where the assistant works belongs to what was done there. */
  let isWithin = window !== top
  if (isWithin)
    void askExtension({ type: 'vexora-within' }).then((isSo) => {
      isWithin = isSo === true
      if (stage === 'none') rest()
    })
  const rest = () =>
    void shut(
      isWithin ||
        isKnown !== null ||
        refusals.all().length > 0 ||
        gate.kept().length > 0 ||
        (isLed && gate.latest() !== undefined),
    )
  /** Since its task is over, until the page is the user's again. */
  let givingBack: ReturnType<typeof setTimeout> | undefined
  const keepOn = () => {
    clearTimeout(givingBack)
    givingBack = undefined
  }
  const giveBack = () => {
    keepOn()
    gate.leave(false)
    if (!page.chrome.runtime?.id) return void shut(false)
    rest()
    // What they have refused still stays.
    if (page.vexoraIsShut) void keptOut.open()
  }
  const noteReading = ({ isTrusted }: Event) => void (isTrusted && givingBack && giveBack())
  const noteUser = (event: Event) => {
    if (event.type === 'keydown') ahead = []
    // It was told of in another message, and a busy browser takes seconds between the two: the page may say more by now.
    if (!event.isTrusted) {
      madeAt = Date.now()
      return gate.touch({ label: '', words: wordsThere() })
    }
    const [pressed] = event.composedPath()
    const control = pressed instanceof Element && pressed.closest('a, button, input, select, textarea, label, [role]')
    const name = (control && (control.textContent?.trim() || control.ariaLabel)) || ''
    const before = refusals.all().length
    // Whoever presses another one twice, from which nothing but that has come, wants it after all.
    if (name) refusals.lift((no) => isThatControl(no, { label: name }) || triedAgain.get(no.content) === name)
    pressedLast = name
    if (refusals.all().length < before && !page.vexoraIsShut) void keptOut.open()
    gate.leave(Boolean(control))
    clearTimeout(resting)
    if (!control) return rest()
    // A link may be how they leave.
    if (!control.matches('a[href]')) isUnwanted = false
    void shut(false)
    resting = setTimeout(rest, 3000)
  }
  /** The extension may rest, and it takes long to get up: what they press there next goes at once. */
  let wokenAt = 0
  const wake = () => {
    if (!page.vexoraIsShut || Date.now() - wokenAt < atRest) return
    wokenAt = Date.now()
    void askExtension({ type: 'vexora-within' })
  }
  /**
   * Whoever moves the mouse there sees what the page says. As long as nothing was done for them in it, it is theirs alone again. But the way to the
   * question whether another address may be opened leads across it.
   */
  const noteLook = ({ isTrusted, movementX, movementY }: MouseEvent) => {
    if (!isTrusted || !(movementX || movementY)) return
    wake()
    if (gate.latest()?.kind !== 'open' || stage !== 'none') return
    isUsers = true
    gate.leave(false)
    rest()
  }
  rest()
  addEventListener('pointermove', noteLook, true)
  addEventListener('wheel', noteReading, { capture: true, passive: true })
  addEventListener('pointerdown', noteUser, true)
  // Many a field says only once it is written in what comes of it.
  const noteField = () => {
    if (page.vexoraIsShut && gate.latest()?.isTyping) gate.touch({ label: '', words: wordsThere() })
  }
  addEventListener('focusin', noteField, true)
  addEventListener('keydown', noteUser, true)

  return {
    held: heldWithoutSecrets,
    resting: () => gate.resting(),
    latest: () => gate.latest(),
    stayed: () => gate.stayed(),
    sent,
    hasSaidMore,
    hearYes: (asked, isShown) => gate.hearYes(asked, isShown),
    weigh,
    meet,
    refused: keptOut.refused,
    begin(press, own) {
      beats.press()
      ways.begin()
      keptOut.raise()
      clearTimeout(resting)
      keepOn()
      noteStored()
      gate.learn(own)
      // The page itself was read already.
      const said = window === top ? safely(besidesHere, '') : wordsThere()
      const { text, painted: drawn = '' } = press.page
      const painted = [drawn, drawnBeside(`${text}\n${drawn}`, said)].filter(Boolean).join('\n')
      gate.begin({ ...press, page: { ...press.page, ...(painted && { painted }) } })
      if (press.order !== order) hasSaidBefore = hasAgreed = false
      order = press.order
      agreed = undefined
      stage = 'begun'
      ahead = (press.page.elements ?? []).flatMap(({ text, href }) => (href && text === press.label ? href : []))
      readingsLeft = mostReadings
      isRefused = false
      void shut(true)
    },
    attend(opened, own, may) {
      mayRest = may
      gate.letRest(may)
      keptOut.raise()
      keepOn()
      if (gate.latest() || isUsers) return
      gate.learn(own)
      gate.begin(opened)
      gate.arrive(performance.timeOrigin)
      order = opened.order
      void shut(true)
    },
    mayPress(isReached, since) {
      // The page is the user's, or something else was pressed since.
      if (stage !== (isReached ? 'read' : 'begun')) return true
      stage = 'read'
      const words = wordsThere()
      if (!isReached) still = words
      const news = gate.touch({ label: '', words, still, since })
      if (!isReached) return mayBeMade(gate, '')
      if (!news || readingsLeft === 0) return true
      readingsLeft -= 1
      return mayBeMade(gate, news)
    },
    async answer(id, say) {
      const one = gate.held().find((other) => other.id === id)
      if (say === 'yes') agreed = one?.asked
      if (say === 'yes') [agreedTo, agreedId] = [one?.label ?? '', id]
      if (/^(?:yes|no|later)$/.test(say)) hasAgreed = say === 'yes'
      isRefused ||= say === 'no'
      if (say === 'no') dropCookies(one?.label, one?.either)
      isUnwanted = say === 'no' || (isUnwanted && say !== 'yes')
      isLost = false
      const came = await gate.answer(id, say)
      return {
        came: came === 'out' && isLost ? 'again' : came,
        isLeaving: ways.isLeaving(),
        isToPress: one?.isAhead === true && came === 'out',
      }
    },
    rest() {
      if (!page.vexoraIsShut) return
      gate.rest()
      keepOn()
      givingBack = setTimeout(giveBack, (gate.latest()?.at ?? 0) + mostUndone - Date.now())
    },
    letGo() {
      if (hasAgreed) giveBack()
      else this.rest()
    },
  }
}

/** Written by the page itself, and not by another site that it shows. */
function isSealedPart(): boolean {
  if (origin !== 'null') return false
  const above = [...location.ancestorOrigins]
  const isWritten = !/^https?:/.test(location.href) || new URL(location.href).origin === above.at(-1)
  return isWritten && above.every((one) => one === 'null' || one === above.at(-1))
}
