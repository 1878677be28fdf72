import { unreadIn } from '#chats/others-words'
import { onFirstCall } from '#core/late'
import { nextQuietTurn } from '#core/next-turn'
import { bringSoon } from '#core/soon'
import { fmtPart } from '#render/markdown'
import { type Stage, type Turn, Way } from '#talk/turn-record'
import { answerModel, findChat, obeySlash, record, register, takeFiles } from '#turn/set-up'

const loads = {
  takeNote: () => import('#turn/learn-from-message'),
  takeGiven: () => import('#turn/others/came-with-link'),
  handOff: () => import('#turn/understand-message'),
  secondThoughts: () => import('#turn/orders/second-thoughts'),
  question: () => import('#understand/branches/question'),
  unclear: () => import('#understand/branches/unclear-order'),
  clock: () => import('#understand/branches/date-and-time'),
  answer: () => import('#turn/answer'),
  landing: () => import('#turn/save-reply'),
  questions: () => import('#agents/questions'),
  smallCalls: () => import('#models/small-calls'),
  suggestions: () => import('#turn/suggestions'),
  learning: () => import('#memory/facts/learn-by-model'),
  skills: () => import('#tools/skills'),
  links: () => import('#tools/search/check-links'),
}
const { takeNote } = onFirstCall(loads.takeNote, 'takeNote')
const { takeGiven } = onFirstCall(loads.takeGiven, 'takeGiven')
const { sortMessage, giveToBackground, openRequest, waitForBuild, tendProjectFiles } = onFirstCall(
  loads.handOff,
  ...(['sortMessage', 'giveToBackground', 'openRequest', 'waitForBuild', 'tendProjectFiles'] as const),
)
const { understand, noteCorrected, doOrdered } = onFirstCall(loads.handOff, 'understand', 'noteCorrected', 'doOrdered')
const { haveSecondThoughts } = onFirstCall(loads.secondThoughts, 'haveSecondThoughts')
const { answer } = onFirstCall(loads.answer, 'answer')
const { land, afterTurn } = onFirstCall(loads.landing, 'land', 'afterTurn')

/** The way of a message to its saved reply, from top to bottom. What comes after the first screen is loaded for it. */
export const stages: Stage[] = new Way<Turn>()
  .next('its chat', findChat)
  .next('a question that it answers', answerModel)
  .next('an order that begins with a slash', obeySlash)
  .next('registration', register)
  .next('the user’s message', record)
  .next('an order that came with a link', (turn) =>
    turn.message && unreadIn(turn.message).length > 0 ? takeGiven(turn) : turn,
  )
  .next('what it tells by itself', takeNote)
  .next('its files', takeFiles)
  .next('a chat that only sorts messages', sortMessage)
  .next('work for the background', giveToBackground)
  .next('a request of its own', openRequest)
  .next('what waits for the end of a build', waitForBuild)
  .next('a wish about the files of a project', tendProjectFiles)
  .next('understanding', understand)
  .next('an answer that it corrects', noteCorrected)
  .next('an order that it changes', haveSecondThoughts)
  .next('what it orders', doOrdered)
  .next('answer', answer)
  .next('landing', land)
  .next('after the turn', afterTurn).stages

/** Before the first message, so that nobody waits for it after Send, and an answer lands though the connection has gone. */
export async function prepareToAnswer(): Promise<void> {
  await bringSoon()
  // One after another, or the page would stand still until all have run.
  for (const load of Object.values(loads)) {
    await load().catch(() => undefined)
    await nextQuietTurn()
  }
  // The browser gets its patterns ready at their first and second use, which would hold up the first word of an answer.
  for (let use = 0; use < 3; use += 1) {
    await nextQuietTurn()
    fmtPart(sample)
  }
}

/** With what most answers have. */
const sample =
  '## Lakes\n\nA **walk** to [one](https://lake.example):\n\n1. Go\n- Stay\n\n| Lake | Depth |\n|---|---|\n| Mill | 3 m |\n\n```\nend\n```'
