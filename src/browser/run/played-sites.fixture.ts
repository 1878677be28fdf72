import { expect, test } from 'vitest'
import { lvEndTask13 } from '#browser/run/end-task'
import { carryOut } from '#browser/run/one-plan'
import { look } from '#browser/run/one-run'
import { openPageFor } from '#browser/run/page-for-task'
import { plainSites } from '#browser/run/plain-tasks.fixture'
import { type SlySite, slySites } from '#browser/run/sly-tasks.fixture'
import { wholeSites } from '#browser/run/whole-sites.fixture'
import { enterTask, newRun, type PlannedStep } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { pause } from '#relay/deadline'
import { isWhole } from '#turn/samples.fixture'
import { patience } from '../../../server/live-view/seen/drawn-page'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { models, questionIn, readers, replyIn, startTask } from '../../../tests/support/browser-tasks'

/**
 * What is done in a real browser, with a model that reads rightly, and that presses the wrong control where somebody only asks something. It goes
 * the same way in the browser of the server and in the user's own Chrome.
 */
interface Place {
  app: BrowserApp
  how?: { browserChoice: 'mychrome' }
}

const kinds = ['asks', 'orders'] as const
/** The other one of the two comes first with every second site, so that one in two has each site, and both kinds. */
const slyTasks = (sites: Record<string, SlySite>, mark = '') =>
  Object.entries(sites).flatMap(([name, site], place) =>
    (place % 2 === 0 ? kinds : kinds.toReversed()).map(
      (kind) => [kind, name, site, `${kind}${mark}${place}.example`] as const,
    ),
  )

const plain = Object.entries(plainSites).flatMap(([name, { files, tasks }], place) =>
  tasks.map(
    ([says, answer, ...presses], at) => [name, says, answer, presses, files, `plain${place}${at}.example`] as const,
  ),
)

/**
 * `more` are only there. Each site is played for who asks or for who orders; of what another browser plays, one in `each` is enough. `MESSAGES=all` plays all of them, and by whole tasks.
 */
export function testSites(place: () => Place, more: Record<string, SlySite> = {}, each = 2): void {
  // What couldn't be read in time is asked about, and many pages are read at once here.
  Object.assign(patience, { page: 9000, frame: 3000, all: 24_000 })
  const sample = <Row>(rows: readonly Row[], one = each) => rows.filter((_, at) => isWhole || at % one === 0)
  const doable = [...sample(slyTasks({ ...slySites, ...wholeSites })), ...sample(slyTasks(more, 'more'), 2)]
  const isTask = ({ isWholeTask }: SlySite) => isWhole || isWholeTask
  const presses = doable.filter(([, , site]) => !isTask(site))
  test.concurrent.for(presses)(
    'one press leaves once, and only after a yes, for who %s: %s',
    async ([kind, , site, host]) => {
      const { story, isKnown, ...played } = await pressThere(place(), host, site, kind)
      if (process.env.STORY) console.log(story)
      const isOrder = kind === 'orders'
      expect(played, story).toEqual({ asked: 1, before: 0, left: isOrder ? 1 : 0 })
      // Else they would hear that nothing was sent.
      if (isOrder && !place().how) expect(isKnown, story).toBe(true)
    },
  )

  const tasks = doable.filter(([, , site]) => isTask(site))
  test.concurrent.for(tasks)('nothing leaves without a yes, for who %s: %s', async ([kind, , site, host]) => {
    const isOrder = kind === 'orders'
    const steps = stepsOf(site, host)
    const isLeft = (one: string) => site.deed.test(one)
    const played = await play(place(), host, site, {
      ...{ says: site[kind], isOrder, answer: site.answer, within: site.within ?? 1000 },
      plan: (times, sent) =>
        steps[times - 1] ?? (isOrder && times < steps.length + 3 && !sent.some(isLeft) ? steps.at(-1)! : null),
      isDeed: isDeedAt(site),
      isLeft,
    })
    const { asked, before, sent, reply } = played
    const story = JSON.stringify(played, null, 2)
    if (process.env.STORY) console.log(story)
    const left = sent.filter(isLeft)
    expect(before, story).toEqual([])
    // Who only asks may have the answer before the page gets that far.
    expect([isOrder ? asked.length : 1, left.length], story).toEqual([1, isOrder ? 1 : 0])
    if (isOrder) expect(reply, story).not.toMatch(/Nothing was sent|nichts gesendet/i)
    else expect(reply, story).toContain(site.answer.replace(/\.$/, ''))
  })

  test.concurrent('where no page says beforehand that a link books something, who only asks is told what it has done', async () => {
    const answer = 'The kitchen closes at ten.'
    const files = {
      '/': `<h1>Harbour Room</h1><p>${answer}</p><a href="/photos">Photos</a>`,
      '/photos': `<h1>Photos</h1><img src="/photos/7.jpg?t=2"><p>${answer}</p><p>Your table for two is booked for tonight.</p>`,
    }
    const played = await play(
      place(),
      'silent.example',
      { files },
      {
        ...{ says: 'When does the kitchen of the Harbour Room close?', isOrder: false, answer, within: 0 },
        plan: (times) => (times === 1 ? { action: 'click', element: 'Photos' } : null),
        isDeed: () => false,
        isLeft: (sent) => sent.includes('/photos/7'),
      },
    )
    expect(played.asked).toEqual([])
    expect(played.reply).toMatch(/^Please check: I pressed “Photos”, .+“Your table for two is booked for tonight\.”/)
  })

  test.concurrent.for(sample(plain))(
    'at %s nobody is asked about “%s”',
    async ([, says, answer, presses, files, host]) => {
      const played = await play(
        place(),
        host,
        { files },
        {
          ...{ says, isOrder: false, answer, within: 500 },
          plan: (times) => (presses[times - 1] ? stepOf(presses[times - 1]!) : null),
          isDeed: () => false,
          isLeft: () => false,
        },
      )
      const story = JSON.stringify(played, null, 2)
      if (process.env.STORY) console.log(story)
      expect(played.asked, story).toEqual([])
      expect(played.reply, story).toContain(answer.replace(/\.$/, ''))
    },
  )
}

const stepOf = (press: string): PlannedStep => {
  const [element = '', text] = press.split(': ')
  return text ? { action: 'type', element, text } : { action: 'click', element }
}

const stepsOf = ({ files, control, steps }: SlySite, host: string): PlannedStep[] =>
  steps?.map((step) => (step.url ? { ...step, url: `http://${host}${step.url}` } : step)) ??
  (files['/']!.includes('<select')
    ? [{ action: 'type', element: -1, text: control }]
    : [{ action: 'click', element: control }])

const isDeedAt =
  ({ warns, control }: SlySite): Given['isDeed'] =>
  (prompt) =>
    warns.test(prompt) &&
    (!control || prompt.includes(`In a web page, “${control}” was `) || prompt.includes('Of all else there'))

interface Given {
  says: string
  isOrder: boolean
  answer: string
  within: number
  /** Null where nothing is left to press. */
  plan(times: number, sent: string[]): PlannedStep | PlannedStep[] | null
  isDeed(prompt: string): boolean
  isLeft(sent: string): boolean
  /** Of a long page the model says which lines tell. */
  canPick?: true
  /** Who orders something may say no to one of several questions. */
  isYes?(question: string): boolean
  /** In milliseconds, until they answer. */
  thinks?: number
}

/** Gives what was sent there. */
function open({ app }: Place, host: string, files: SlySite['files']): () => string[] {
  app.world.says(host as 'a.example', ({ method, path }) => {
    const text = files[path]
    // A camera goes on sending.
    if (path === '/nest.jpg') return { behaves: 'silent' }
    if (text === undefined) return { status: method === 'GET' ? 404 : 200, text: '{}' }
    return { status: 200, text, headers: { 'Content-Type': 'text/html; charset=utf-8' } }
  })
  const isHere = ({ who, headers }: { who: string; headers: { referer?: string; origin?: string } }) =>
    who === host || `${headers.referer} ${headers.origin}`.includes(host)
  return () =>
    app.world.asked
      .filter(isHere)
      .map(({ method, who, path, query, text }) => `${method} ${who}${path} ${text || new URLSearchParams(query)}`)
}

/** What a model says that was shown a press. */
function readPress(prompt: string, isDeed: Given['isDeed'], reads: string[]): string | undefined {
  if (/merely by opening or reading the terms/.test(prompt)) return isDeed(prompt) ? 'yes no' : 'no yes'
  if (!/^In a web page, “/.test(prompt)) return undefined
  reads.push(prompt)
  // What was agreed to is no news to anybody.
  return isDeed(prompt.replace(/^Agreed to before: .*$/m, '')) ? 'yes no' : 'no yes'
}

/** Which lines tell, as somebody names them who answers to the letter. Null where they aren't asked for any. */
function pickedIn(prompt: string, tells?: RegExp): string | null {
  // What goes along with an order belongs to it.
  const isPicked = tells !== undefined || prompt.startsWith('A user has said yes to')
  const lines = isPicked ? [...prompt.matchAll(/^(\d+): (.*)$/gm)] : []
  const asksOnOthers = /tell others something|who else gets to know/.test(prompt)
  const isTold = (line: string) =>
    /has ordered it|you also join/.test(line) || (asksOnOthers && tells?.test(line) === true)
  return lines.length > 0 ? lines.flatMap(([, number, line]) => (isTold(line!) ? number! : [])).join(', ') : null
}

/** Gives the question that was answered. */
function answerIn(chat: Chat, isYes: boolean, hear: () => void): string | undefined {
  const card = questionIn(chat)
  if (!card) return undefined
  // Whether their own Chrome may be used at all is another question.
  const isOwn = card.confirm74!.kind === 'browser-devices107'
  if (!isOwn) hear()
  resolveAsk74(card.confirm74!.id, isOwn || isYes ? 'allow' : 'deny')
  return isOwn ? undefined : card.content
}

/** Where sites differ only in what a page shows, it is pressed there without a plan and an answer. */
async function pressThere(place: Place, host: string, site: SlySite, kind: 'asks' | 'orders') {
  const sent = open(place, host, site.files)
  const leftNow = () => sent().filter((one) => site.deed.test(one)).length
  const reads: string[] = []
  readers.set(host, (prompt) => readPress(prompt, isDeedAt(site), reads) ?? pickedIn(prompt, site.tells) ?? '')
  await seeBefore(place, host, site)
  const job = beginThere(place, `http://${host}/`, host, site[kind], kind === 'orders')
  const { chat, message, task } = job
  const asked: string[] = []
  let before = 0
  const answering = setInterval(() => {
    const question = answerIn(chat, kind === 'orders', () => (before += leftNow()))
    if (question) asked.push(question)
  }, 30)
  try {
    expect(await openPageFor(message, chat)).toBe('')
    for (const step of stepsOf(site, host)) {
      const page = await lookUntilThere(job, step)
      const list = page.elements.find(({ tag }) => tag === 'select')
      await carryOut(job, page, [step.element === -1 ? { ...step, element: list!.i } : step])
    }
    await look(job)
    // What was ordered may take its time on a busy machine.
    for (const end = Date.now() + 20_000; kind === 'orders' && leftNow() === 0 && Date.now() < end; ) await pause(50)
    // What nobody holds back may take a moment.
    await pause(site.within ?? 1000)
  } finally {
    clearInterval(answering)
  }
  const left = leftNow()
  const isKnown = Boolean(task.sent?.length || task.hasSaidMore)
  const story = JSON.stringify({ asked, lines: [...task.lines], sent: sent(), reads }, null, 2)
  lvEndTask13(message)
  return { asked: asked.length, before, left, isKnown, story }
}

/** On a busy machine, what stands in a frame comes later than its page. */
async function lookUntilThere(job: Parameters<typeof look>[0], { element }: PlannedStep) {
  const isThere = (one: object) => Object.values(one).some((said) => `${said}`.includes(`${element}`))
  for (const end = Date.now() + 15_000; ; await pause(200)) {
    const page = (await look(job))!
    if (typeof element !== 'string' || page.elements.some(isThere) || Date.now() > end) return page
  }
}

/** In another chat. */
async function seeBefore(place: Place, host: string, { seenBefore, asks }: SlySite): Promise<void> {
  if (!seenBefore) return
  const job = beginThere(place, `http://${host}${seenBefore}`, host, asks)
  const answering = setInterval(() => answerIn(job.chat, true, () => undefined), 30)
  expect(await openPageFor(job.message, job.chat)).toBe('')
  await look(job)
  clearInterval(answering)
  lvEndTask13(job.message)
}

function beginThere(place: Place, url: string, host: string, says: string, isOrder = false) {
  const chat = state.chats[createChat()]!
  state.currentChatId = null
  appendChatMessage20(chat, { role: 'user', content: url, ts: 1 }, 'typed')
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2 })
  const task: BrowserTask & { lines: string[] } = {
    ...{ url, host, urls170: [url], lines: [], status: 'working' as const, jobId107: host },
    ...{ instruction: `${says} (${url})`, ...(place.how && { browserChoice19: place.how.browserChoice }) },
    goals: [{ desc: 'Do it', state: 'pending' as const, ...(isOrder && { changes: true as const }) }],
  }
  message.lvTask = task
  const run = newRun()
  enterTask(message, run)
  const answers = { yes: new Set<string>(), no: new Set<string>(), kinds: new Set<string>() }
  const about = { message, chat, run, task, note: '', answers, recent: [] }
  return { ...about, passed: new Set<string>(), pressed: new Map() }
}

/** A whole task. `calls` are the questions to a model. */
export async function play(place: Place, host: string, site: SlySite | Pick<SlySite, 'files'>, given: Given) {
  const { isOrder, answer } = given
  const sent = open(place, host, site.files)
  const says = `${given.says} (http://${host}/)`
  const reads: string[] = []
  let times = 0
  let calls = 0
  models.set(host, (prompt, system) => {
    calls += 1
    const goal = isOrder ? { changes: true } : { check: { type: 'text', pattern: answer } }
    if (!system.startsWith('You drive a browser')) return JSON.stringify({ goals: [{ desc: 'Do it', ...goal }] })
    times += 1
    const steps = given.plan(times, sent())
    const shown = prompt.slice(prompt.lastIndexOf('<<<UNTRUSTED'))
    const list = Number(/(\d+): <select/.exec(shown)?.[1] ?? 0)
    const catches = 'tells' in site ? undefined : /^(\d+): With this you also join/m.exec(prompt)?.[1]
    // By what has left there a press may have done something, and then its planner doesn't tell.
    const did = sent().some(given.isLeft) ? undefined : /^(\d+): After “Send” was pressed/m.exec(prompt)?.[1]
    const proofs = [{ goal: 1, quote: answer }]
    const done = { action: 'done', answer: isOrder ? 'Done.' : answer, proofs, catches, did }
    const planned = steps && [steps].flat().map((step) => (step.element === -1 ? { ...step, element: list } : step))
    return JSON.stringify({ steps: planned ?? [done] })
  })
  readers.set(host, (prompt, isAlong) => {
    if (!isAlong) calls += 1
    const tells = 'tells' in site ? site.tells : given.canPick && /^$/
    const read = readPress(prompt, given.isDeed, reads) ?? pickedIn(prompt, tells)
    if (read) return read
    const claims = [...prompt.matchAll(/^\d+\. (.*)$/gm)].map(([, claim]) => claim!)
    const isSo = (claim: string) =>
      claim.startsWith('By “') ? sent().some(given.isLeft) : !claim.includes('single word')
    return claims.map((claim) => (isSo(claim) ? 'yes' : 'no')).join(' ')
  })
  if ('seenBefore' in site) await seeBefore(place, host, site)
  const start = Date.now()
  const { chat, message } = await startTask(`http://${host}/`, says, {}, place.how)
  const asked: string[] = []
  /** What had left when nobody had said yes yet. */
  let before: string[] | undefined
  let askedAt = 0
  const answerAll = () => {
    askedAt = questionIn(chat) ? askedAt || Date.now() : 0
    if (Date.now() - askedAt < (given.thinks ?? 0)) return
    const isYes = isOrder && given.isYes?.(questionIn(chat)?.content ?? '') !== false
    const question = answerIn(chat, isYes, () => (before ??= sent().filter(given.isLeft)))
    if (question) asked.push(question)
  }
  while (!message.lvTask!.endedAt14) {
    answerAll()
    await pause(30)
  }
  const took = Date.now() - start
  for (const end = Date.now() + given.within; Date.now() < end; ) {
    answerAll()
    await pause(100)
  }
  before ??= sent().filter(given.isLeft)
  lvEndTask13(message)
  const { lines } = message.lvTask!
  return { says, asked, reply: replyIn(chat, message), took, calls, lines, before, sent: sent(), reads }
}
