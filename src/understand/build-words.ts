import { isBuilding } from '#builder/lock'
import { STAGE_LABELS } from '#builder/stage-action'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { asksForPlan, buildAsk, declinesBuild, ordersStart, saysGoAhead, stopsBuild } from '#rules/asks/build-asks'
import { changeAsk } from '#rules/asks/change-asks'
import { anyOf } from '#rules/phrases'
import { ensureConversationState20, type Stage } from '#talk/conversation'
import type { Understanding } from '#wishes/intents'

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

/** A plan leads nowhere unless somebody carries it out. */
export const canBuild = (): boolean => late.buildRunPass !== undefined

export const COULD_BUILD =
  'That sounds like something I could build — did you want me to build it, or were you asking about it?'

/** What a yes may be the answer to. */
const asked: readonly Stage[] = ['AWAITING_PLAN_APPROVAL', 'AWAITING_SPEC_CONFIRMATION']

/** Pressing such a button sends what stands on it. */
const isButton = (text: string) => Object.values(STAGE_LABELS).includes(text.trim())

/**
 * An order to build an app, and the answer to its plan, where the words leave no doubt: on a slow model, each reading
 * would cost its user half a minute before anything is shown.
 */
export function buildTurn(text: string, chat: Chat): Wish | null {
  if (!canBuild()) return null
  if (isBuilding(chat) && stopsBuild(text)) return { intent: 'stop_project' }
  const { stage, stagedSpec20: shown, specConfirmed20 } = ensureConversationState20(chat)
  const waits = asked.includes(stage) || (stage === 'AWAITING_DESCRIPTION' && specConfirmed20)
  // Whoever has gone on to something else may be saying yes to that.
  const last = chat.messages.findLast(({ role }) => role === 'assistant')
  const isAsked = last?.stageAction32 !== undefined
  const before = chat.conv20?.lastUnderstanding20
  if (before && last?.content === COULD_BUILD && saysGoAhead(text)) return { ...before, intent: 'build_request' }
  if (waits) {
    if ((isAsked && saysGoAhead(text)) || isButton(text)) return { intent: 'build_authorization' }
    if (isAsked && declinesBuild(text)) return { intent: 'cancel_build' }
    if (asksForPlan(text)) return { intent: 'show_plan' }
  }
  const isDescribed = shown || (stage === 'AWAITING_DESCRIPTION' && chat.wantLedger20?.requirements.length)
  if (isDescribed && ordersStart(text)) return { intent: 'build_authorization' }
  const hasProject = Object.keys(chat.buildJob?.files ?? {}).length > 0
  const ask = buildAsk(text) ?? (chat.build && !last ? namedThing(text) : null)
  // "Create a landing page" may mean another page of the project that is there.
  if (hasProject && ask && page.test(ask.purpose)) return null
  const message = chat.messages.findLast(({ role }) => role === 'user')
  // Around code it may be about that.
  if (!ask || !message?.content.includes(text.trim())) return null
  const said = { polarity: 'POSITIVE', source_message_id: message.id20 ?? '', quote: text.trim() }
  return {
    intent: 'build_request',
    what_user_wants: ask.wanted,
    requirements: [
      { claim_id: 'c1', type: 'purpose', claim: ask.purpose, ...said },
      ...ask.features.map((claim, place) => ({ claim_id: `c${place + 2}`, type: 'feature', claim, ...said })),
    ],
  }
}

/** In a chat that was opened to build something, "A to-do list" says it all. */
function namedThing(text: string): ReturnType<typeof buildAsk> {
  const beginnings = ['Build me', 'Bau mir', 'Hazme', 'Crée-moi', 'Creami', 'Crie']
  return beginnings.map((order) => buildAsk(`${order} ${text.trim()}`)).find(Boolean) ?? null
}

const page = /page|site|seite|página|pagina|sito|网页|網頁|ページ/i

/** An order to change the finished build. Its words are the user's own, so nothing else has to be understood. */
export function changeTurn(text: string, { buildJob, conv20, messages }: Chat): Wish | null {
  const isThere = Object.keys(buildJob?.files ?? {}).length > 0
  if (!isThere || !canBuild() || asked.includes(conv20?.stage ?? 'LISTENING')) return null
  const isAtHand = messages.findLast(({ role }) => role === 'assistant')?.buildDone === true
  return changeAsk(text, isAtHand) ? { intent: 'update_app' } : null
}

/** Which verbs a thing must stand behind, within a few words, to be one that is to be built. */
const orders: readonly (readonly [verbs: string, things: string])[] = [
  [
    `build, create, make, code, develop, design, program, need, want, i'd like, baue, bau, bauen, erstelle, erstellen, mach, mache, machen,
    programmiere, programmieren, entwickle, entwickeln, brauche, möchte, will, construye, construyas, crea, crear, crees, haz,
    hagas, hacer, desarrolla, programa, quiero, necesito, construis, crée, créer, fais, faire, développe, programme, veux, voudrais, besoin,
    costruisci, crea, fai, fare, sviluppa, voglio, construa, crie, criar, faça, fazer, quero`,
    `app, apps, application, website, web site, web page, webpage, landing page, homepage, web app, chatbot, bot, chrome extension,
    anwendung, webseite, internetseite, aplicación, aplicacion, página web, pagina web, sitio web, appli, site web, site internet, page web,
    applicazione, sito, sito web, aplicativo, aplicação, site`,
  ],
  [
    `build, code, develop, program, baue, bau, bauen, programmiere, programmieren, entwickle, entwickeln, construye, desarrolla, programa,
    construis, développe, programme, costruisci, sviluppa, construa, desenvolva`,
    `game, calculator, dashboard, tool, to-do list, todo list, tracker, planner, quiz, timer, clock, project, program, system, spiel,
    taschenrechner, werkzeug, to-do-liste, programm, projekt, juego, calculadora, lista de tareas, proyecto, jeu, calculatrice, liste de tâches,
    projet, gioco, calcolatrice, progetto, jogo, projeto`,
  ],
  [
    'describe, explain, tell you about, beschreibe, beschreiben, erkläre, erklären, describir, describirte, décrire, descrivere, descrever',
    'my app, my website, my project, my idea first, the project first, mein projekt, meine app, meine idee, mi proyecto, mi app, mon projet, il mio progetto, meu projeto',
  ],
]
const patterns = orders.map(
  ([verbs, things]) => new RegExp(`${anyOf(verbs).source}[^.!?\\n]{0,50}?${anyOf(things).source}`, 'i'),
)
/** Where the verb stands last. */
const verbLast = new RegExp(
  `${anyOf('app, web-app, anwendung, website, webseite, homepage, spiel, to-do-liste').source}[^.!?\\n]{0,40}?${anyOf('bauen, programmieren, entwickeln, erstellen, baust, programmierst').source}`,
  'i',
)
const inOtherScripts =
  /(?:做|建|写|寫|开发|開發|创建|制作|製作|设计).{0,20}(?:应用|應用|网站|網站|网页|網頁|程序|游戏|app)|(?:アプリ|サイト|ゲーム).{0,20}(?:作|開発)|(?:앱|웹사이트|게임).{0,20}(?:만들|개발)|(?:сделай|создай|напиши).{0,30}(?:приложение|сайт|игру)/i

/** It may want something built, which a model then has to tell from a mere mention. */
export function maySpeakOfBuild(text: string): boolean {
  return patterns.some((pattern) => pattern.test(text)) || verbLast.test(text) || inOtherScripts.test(text)
}
