import { sumIn } from '#rules/money'
import { placeOf } from '#rules/pages/browser-address'
import { isLastChoice } from '#rules/pages/deed-facts'
import { judge, type Press, type Verdict } from '#rules/pages/needs-yes'
import { clueOf, onlyGoesOn, questionOf, tell } from '#rules/pages/question-before-sending'
import { contentOf, kindOf, type Sending } from '#rules/pages/read-request'
import { openHabits, type Said } from '#rules/pages/sent-all-the-time'
import { plain } from '#rules/pages/site-words'
import type { HeldAnswered, HeldSending, SentSending, StayedSending } from '#rules/wire/live-view-routes'
import { isRecent, openPresses } from './begun-by'
import { type Cause, type KeptAway, onlyLeads, refusedOf, whatOf } from './causes'
import { openLooks } from './known-look-ups'
import { type Gone, openDepartures, type Told, type Waiting } from './what-has-left'
import { isThatControl, openRefusals, type Refusals, type Refused, wayOf } from './what-was-refused'

/**
 * Weighs what a page wants to send, and keeps what may change something until the user has answered. How a page is made
 * to wait is each browser's own affair: this serves the one of the server, and the extension in the user's Chrome.
 */
export interface Scales {
  /** Before each thing that the assistant does: what the page sends from then on comes of it. */
  begin(press: Press): void
  /** Right before it reaches its control, which may be seconds later. */
  touch(): void
  /** What was pressed there last. */
  latest(): Cause | undefined
  /** The page is a window that this has opened. */
  comeOf(cause: Cause | undefined): void
  /** The user does something there: nothing waits, and what has waited is not sent. Only a press begins what the page sends. */
  leave(isPress?: boolean): void
  /** The page is about to be closed. What the assistant has begun there, and the page says only now, nobody has agreed to. */
  end(): void
  /** The page is to believe that it is left: its last word is about what was pressed and has sent nothing so far. */
  part(): void
  /** What the page has sent by itself before anybody could listen. */
  learn(own: readonly Said[]): void
  /** The page has put this into the storage of its site, where its next page finds it. */
  keep(text: string): void
  /** All of that, for whoever has other scales for the next page. */
  kept(): readonly KeptAway[]
  /** The page asks for this just now. Where its worker answers, that may send it later. */
  ask(it: Sending): void
  /** This has left the page without a question, while nobody kept watch. */
  overhear(it: Sending): void
  /** Another document has come. What it sends before anybody has pressed there is its own affair. */
  arrive(): void
  weigh(it: Sending, waiting: Waiting): void
  /** A file that is asked for now is one that somebody has pressed something for. */
  bringsFile(): boolean
  /** Whether something has to wait for an answer is just being found out. */
  isWeighing(): boolean
  held(): HeldSending[]
  stayed(): StayedSending | undefined
  /** The latest that the user was asked about, and those that fill a cart. */
  sent(): SentSending[]
  /** "again": the page had given up, so the control has to be pressed once more, which asks nothing. */
  answer(id: number, say: Say): Promise<HeldAnswered['came']>
}

/** "later": the user has said something else, and may be asked again. "look": somebody has read that it only looks something up. */
export type Say = 'yes' | 'no' | 'later' | 'look'

interface Surroundings {
  /** Where the page is now. */
  addressNow?(): string
  /** There is something new to tell. */
  onNews?(): void
  /** Of numbers that no other page gives. */
  firstId?: number
  refusals?: Refusals
  /** By the pages before. */
  keptBefore?: readonly KeptAway[]
}

interface Kept extends HeldSending {
  it: Sending
  told: Told
  content: string
  /** As it is kept should nobody say yes. */
  refused: Refused
  /** Its copies: a page that gets no answer sends the same again. */
  waiting: Waiting[]
}

/** Something that waits for a verdict, and what the user has refused of it before. */
interface Weighed {
  content: string
  no: Refused | undefined
  waiting: Waiting
}

/** In milliseconds, until the browser has told where the page is now. */
const settlingMs = 250
/** So long a page may send a second time what was answered already. */
const copies = 3000

/** One for all pages, so that two of them never mean the same. */
let lastId = 0

function nextId(): number {
  lastId += 1
  return lastId
}

export function openScales({
  addressNow = () => '',
  onNews = () => undefined,
  firstId = lastId,
  refusals = openRefusals(),
  keptBefore = [],
}: Surroundings = {}): Scales {
  lastId = firstId
  /** Of the user, for which the assistant is there. */
  let order = ''
  let isUsers = false
  /** When the user did something in this document last. */
  let usedAt = 0
  /** That may have begun what the page sends, and not only where it goes. */
  let isPressing = false
  let isOver = false
  const habits = openHabits(addressNow)
  const presses = openPresses(habits, addressNow, keptBefore)
  let looks = openLooks(habits)
  /** So many wait for the address that their page has now. */
  let settling = 0
  let held: Kept[] = []
  /** The latest yes. One press may send several things, and nobody can tell two questions apart that read the same. */
  let agreed: { at: number; question: string; ways: string[] } | null = null
  /** A yes holds for what was shown, whoever sends it in the end, and once: by its content. */
  const passes = new Map<string, Told>()
  const gone = openDepartures()
  let stayed: (StayedSending & { no: Refused }) | undefined
  /** By their content, the refused things that the page tries again by itself, and those that the user wants to hear no more of. */
  const tried = new Set<string>()
  const quiet = new Set<string>()

  /** One yes lets out one: the latest that still waits. The others hear what it was answered. False when the page has given up. */
  async function letOutOne({ waiting, content, told }: Kept): Promise<boolean> {
    refusals.allow(content)
    while (waiting.length > 0) {
      const one = await gone.send(waiting.pop()!, content, told)
      if (!one) continue
      for (const copy of waiting) gone.follow(one, copy)
      return true
    }
    passes.set(content, told)
    return false
  }

  /** The latest yes holds for this too, once for each way that it goes. */
  function isAgreed({ pressedAt, question }: Told, content: string): boolean {
    const way = wayOf(content)
    if (agreed?.at !== pressedAt || agreed.question !== question || agreed.ways.includes(way)) return false
    agreed.ways.push(way)
    return true
  }

  /** A page that words anew what was refused has nothing else to send there, as long as nobody has pressed anything. */
  function wordedAnew(it: Sending, content: string): Refused | undefined {
    const no = refusals.findAlike(content, kindOf(it))
    const before = { kind: 'press', label: no?.label ?? '', around: '', filled: [] } as const
    const isDeed = no && judge(it, { ...before, page: { url: no.site, text: '' } }, habits).weight === 'deed'
    return isDeed ? no : undefined
  }

  /**
   * Pressed again, it may be meant. So may another control or address, once the user has ordered something new, unless it only is
   * tried again just then: some workers keep it until the next visit, and nobody has asked them for it any more.
   */
  function isMeantAnew(no: Refused, { way, isByWorker }: Sending, cause: Cause): boolean {
    if (isThatControl(no, cause, cause.page.elements)) return cause.at !== no.at
    const isTriedAgain = tried.has(no.content) || (isByWorker === true && !cause.isKept)
    return order !== no.order && isRecent(cause.at) && (way === 'page' || !onlyLeads(cause)) && !isTriedAgain
  }

  function stay(no: Refused, waiting: Waiting, cause: Cause | null): void {
    waiting.drop()
    const isOther = cause !== null && cause.at !== no.at && isRecent(cause.at) && !onlyLeads(cause)
    const isPressed = isUsers ? isPressing && isRecent(usedAt) : isOther
    if (!isPressed) tried.add(no.content)
    // Whoever has only just said no to it knows, and what may be a look-up has had no answer yet.
    const isNews = (isPressed || (!isUsers && no.order !== order)) && !(no.isOpen && no.order === undefined)
    if (!isNews || quiet.has(no.content) || stayed?.no.content === no.content) return
    stayed = { id: nextId(), label: nameOf(no), no }
    onNews()
  }

  function weigh(it: Sending, waiting: Waiting): void {
    if (isOver) return void waiting.drop()
    const content = contentOf(it)
    const same = held.find((one) => one.content === content)
    if (same) return void same.waiting.push(waiting)
    const cause = presses.causeOf(it)
    const isByItself = !cause && !(isRecent(usedAt) && (isPressing || it.way === 'page'))
    const mayDiffer = (name: string) => isByItself || habits.vary(it, name)
    const no = refusals.find(content, mayDiffer) ?? (isByItself ? wordedAnew(it, content) : undefined)
    if (no && !(cause && isMeantAnew(no, it, cause))) return void stay(no, waiting, cause)
    if (cause) return void weighAfter(cause, it, { content, no, waiting })
    const agreed = passes.get(content)
    if (agreed && passes.delete(content)) return void gone.send(waiting, content, agreed)
    if (!isUsers) habits.note(it)
    void waiting.letOut()
  }

  /** How much it weighs as something that has come of that press. */
  function judgeAfter(cause: Cause, it: Sending, content: string) {
    const hasLedOn = !cause.isKept && placeOf(addressNow()) !== placeOf(cause.page.url)
    // The page before may still be trying to send what was refused there.
    const isOld = onlyLeads(cause) && refusals.findAlike(content, kindOf(it)) !== undefined
    const judgeIf = (hasLedOn: boolean) =>
      judge(it, { ...cause, hasLedOn: hasLedOn && !isOld, isLate: !isRecent(cause.at) }, habits)
    const verdict = judgeIf(hasLedOn)
    // The same step once more, after another press: it wasn't one that leads on.
    const isRepeated = verdict.weight === 'step' && (gone.before(content)?.pressedAt ?? cause.at) !== cause.at
    const isKnownLook = verdict.weight === 'deed' && looks.hold(it, cause, verdict.isOpen === true)
    const weight = isRepeated ? 'deed' : isKnownLook ? 'look' : verdict.weight
    // It would weigh less had the page another address by now.
    const mayChange = weight === 'deed' && !isRepeated && !cause.isKept && !hasLedOn
    return { verdict, weight, hasLedOn, mayChange: mayChange && (isOld || judgeIf(true).weight !== 'deed') }
  }

  /** The browser may tell of a new address a moment after what the new page asks for. */
  function weighSettled(cause: Cause, it: Sending, one: Weighed): void {
    settling += 1
    const goOn = () => {
      settling -= 1
      if (!isUsers) return weighAfter(cause, it, one, true)
      refusals.add(refusedOf(cause, it, one.content, habits))
      one.waiting.drop()
    }
    setTimeout(goOn, settlingMs)
  }

  function weighAfter(cause: Cause, it: Sending, one: Weighed, isSettled = false): void {
    const { content, waiting } = one
    if (habits.cover(it)) habits.note(it)
    const { verdict, weight, hasLedOn, mayChange } = judgeAfter(cause, it, content)
    if (mayChange && !isSettled) return void weighSettled(cause, it, one)
    presses.hear(cause, it, weight)
    // Where an answer leads is no new deed. What the user has said no to is one, however harmless another button makes it look.
    const isDeedNow = weight === 'deed' && !(it.method === 'GET' && gone.hasDeeds())
    if (isDeedNow || one.no?.order !== undefined || passes.has(content)) return void ask(cause, it, one, verdict)
    if (hasLedOn) habits.note(it)
    // What else a page fetches after a yes may be the deed itself.
    const isDeed = weight === 'deed' && it.way !== 'page' && !gone.deed(content)
    if (weight === 'noise' || (it.method === 'GET' && !isDeed)) return void waiting.letOut()
    const told = whatOf(it, cause, verdict)
    void gone.send(waiting, content, { ...told, id: nextId(), weight, question: '' }, weight === 'step')
  }

  /** What was refused there goes by no other way. What may as well be a sign of life isn't refused for good. */
  function staysToo(now: Cause, it: Sending, { content, waiting }: Weighed, isOpen: boolean): boolean {
    const no = presses.refusedAs(now, it, content)
    if (!no) return false
    if (!isOpen) refusals.add({ ...no, content })
    stay({ ...no, content }, waiting, now)
    return true
  }

  /** Unless the answer is known. */
  function ask(now: Cause, it: Sending, one: Weighed, verdict: Verdict): void {
    if (staysToo(now, it, one, verdict.isOpen === true)) return
    const { content, no, waiting } = one
    // Many pages fetch a link ahead as soon as it is pointed at.
    const same = held.find((other) => other.content === content)
    if (same) return void same.waiting.push(waiting)
    const cause = presses.begunBy(now, it)
    const before = gone.deed(content)
    if (before && !(before.answeredAt && Date.now() - before.answeredAt > copies))
      return void gone.follow(before, waiting)
    // Nobody has pressed anything since: the page only goes on with what was let out.
    if (before?.isTaken) return void waiting.letOut()
    const { label, either } = cause
    // What stands around the latest press tells of both.
    const pressed = either ? { ...cause, label: either[1] } : cause
    const asked = { ...tell(it, pressed), ...(either && { label }) }
    const question = questionOf(asked)
    const given = passes.get(content)
    passes.delete(content)
    // A price that has risen since was no part of it.
    const pass = given && asked.lines.every((line) => given.question.includes(sumIn(line))) ? given.id : undefined
    const isLink = it.method === 'GET' && asked.does === 'acts'
    const told: Told = {
      ...whatOf(it, cause, verdict),
      ...{ id: pass ?? nextId(), weight: 'deed', question },
      ...(isLink && { isLink }),
    }
    if (isAgreed(told, content) || pass !== undefined) return void gone.send(waiting, content, told)
    const isOpen = verdict.isOpen && !no
    const sentBefore = gone.before(content)
    const refused = {
      ...refusedOf(cause, it, content, habits),
      ...(isOpen && { isOpen: true as const }),
      // Until there is a yes, the no before holds, and so does the control that it was about.
      ...(no?.order !== undefined && {
        order: no.order,
        either: [...new Set([no, { label, either }].flatMap((one) => one.either ?? one.label))],
      }),
    }
    held.push({
      ...{ it, told, id: told.id, label, question, asked, content, refused, waiting: [waiting] },
      ...(either && { either }),
      ...(isOpen && { clue: clueOf(it, pressed), ...(verdict.isToShow && { isToShow: true }) }),
      ...(verdict.isDoubtful && !isNamesake(label)
        ? { kind: `${label} ${kindOf(it)}`, isForAll: true }
        : { kind: kindOf(it) }),
      ...(sentBefore && { before: fateOf(sentBefore) }),
      ...(no?.order !== undefined && (no.order === order ? { before: 'denied' } : { declined: nameOf(no) })),
    })
    refusals.add(refused)
    onNews()
  }

  function leave(isPress = true): void {
    presses.leave()
    isUsers = true
    usedAt = Date.now()
    isPressing = isPress
    passes.clear()
    gone.forget()
    for (const { isForAll, clue, content, refused, waiting } of held.splice(0)) {
      // Nothing speaks for a deed there, and nobody has said no.
      if ((isForAll || clue) && refused.order === undefined) refusals.allow(content)
      for (const copy of waiting) copy.drop()
    }
  }

  return {
    begin(now) {
      presses.begin(now)
      if (order !== (now.order ?? '')) looks = openLooks(habits)
      order = now.order ?? ''
      stayed = undefined
      isUsers = false
      gone.begin()
    },
    touch: presses.touch,
    latest: presses.latest,
    comeOf: presses.comeOf,
    leave,
    end() {
      isOver = presses.latest() !== undefined
      leave()
    },
    part: presses.part,
    learn: habits.learn,
    keep: presses.keep,
    kept: presses.kept,
    ask: presses.ask,
    overhear(it) {
      // It may also have been stopped on its way.
      if (!isUsers && presses.isUntouched() && !refusals.findAlike(contentOf(it), kindOf(it))) habits.note(it)
    },
    arrive() {
      presses.arrive()
      isUsers = false
      usedAt = 0
      stayed = undefined
    },
    weigh,
    bringsFile: () => presses.bringsFile() || (isPressing && isRecent(usedAt)),
    isWeighing: () => settling > 0,
    held: () => held.map(({ it, told, content, refused, waiting, ...shown }) => shown),
    stayed: () => stayed && { id: stayed.id, label: stayed.label },
    sent: gone.all,
    async answer(id, say) {
      if (stayed?.id === id) {
        const { content } = stayed.no
        stayed = undefined
        if (say === 'yes') refusals.lift((one) => one.content === content)
        else quiet.add(content)
        return say === 'yes' ? 'again' : 'dropped'
      }
      const one = held.find((other) => other.id === id)
      if (!one) return 'dropped'
      held = held.filter((other) => other !== one)
      const { it, content, told, refused, waiting } = one
      if (say === 'look' && one.clue) {
        refusals.allow(content)
        looks.note(it, { label: one.label, at: told.pressedAt })
        const areOut = await Promise.all(
          waiting.map((copy) => gone.send(copy, content, { ...told, weight: 'look', question: '' })),
        )
        return areOut.some(Boolean) ? 'out' : 'again'
      }
      if (say !== 'yes') {
        if (say === 'no') {
          const no = { ...refused, order }
          presses.refuse(no)
          refusals.add(no)
          // The page may have worded it anew meanwhile.
          const isSame = (other: Kept) =>
            other.refused.at === refused.at &&
            (other.question === one.question || wayOf(other.content) === wayOf(content))
          for (const other of held.filter(isSame)) for (const copy of other.waiting) copy.drop()
          held = held.filter((other) => !isSame(other))
        }
        for (const copy of waiting) copy.drop()
        return 'dropped'
      }
      agreed = { at: told.pressedAt, question: told.question, ways: [wayOf(content)] }
      const alike = held.filter((other) => isAgreed(other.told, other.content))
      held = held.filter((other) => !alike.includes(other))
      const [isOut] = await Promise.all([one, ...alike].map(letOutOne))
      return isOut ? 'out' : 'again'
    },
  }
}

/** Where an address was opened, nothing was pressed that has a name. */
const nameOf = ({ label, content }: Refused) => label || content.split('\n')[1]!.replace(/^https?:\/\//, '')

/** The next "Next" may be the one that orders, and the same hour may be that of another day. */
const isNamesake = (label: string) => label !== '' && (onlyGoesOn(label) || isLastChoice(plain(label)))

const fateOf = ({ status, isTaken }: Gone) => (isTaken ? 'taken' : status ? 'refused' : 'unclear')
