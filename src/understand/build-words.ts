import { late } from '#core/late'
import type { Chat } from '#core/records'
import { asksForPlan, buildAsk, declinesBuild, ordersStart, saysGoAhead } from '#rules/build-asks'
import { anyOf } from '#rules/phrases'
import { ensureConversationState20, type Stage } from '#turn/conversation'
import type { Understanding } from '#understand/intents'

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

/** A plan leads nowhere unless somebody carries it out, and shows how that goes. */
export const canBuild = (): boolean => late.buildRunPass !== undefined && late.renderBuildPanel !== undefined

/** What a yes may be the answer to. */
const asked: readonly Stage[] = ['AWAITING_PLAN_APPROVAL', 'AWAITING_SPEC_CONFIRMATION']

/** "Draw up the plan" stands on a button, whose press sends it. */
const drawsPlan = /^(?:draw up|make|zeichne|erstelle) (?:the|den) plan[.!]?$/i

/**
 * An order to build an app, and the answer to its plan, where the words leave no doubt: on a slow model, each reading
 * would cost its user half a minute before anything is shown.
 */
export function buildTurn(text: string, chat: Chat): Wish | null {
  if (!canBuild()) return null
  const { stage, stagedSpec20: shown, specConfirmed20 } = ensureConversationState20(chat)
  const waits = asked.includes(stage) || (stage === 'AWAITING_DESCRIPTION' && specConfirmed20)
  if (waits) {
    if (saysGoAhead(text) || drawsPlan.test(text.trim())) return { intent: 'build_authorization' }
    if (declinesBuild(text)) return { intent: 'cancel_build' }
    if (asksForPlan(text)) return { intent: 'show_plan' }
  }
  const isDescribed = shown || (stage === 'AWAITING_DESCRIPTION' && chat.wantLedger20?.requirements.length)
  if (isDescribed && ordersStart(text)) return { intent: 'build_authorization' }
  const ask = buildAsk(text)
  if (!ask) return null
  const source = chat.messages.findLast(({ role }) => role === 'user')?.id20 ?? ''
  const said = { polarity: 'POSITIVE', source_message_id: source, quote: text.trim() }
  return {
    intent: 'build_request',
    what_user_wants: ask.wanted,
    requirements: [
      { claim_id: 'c1', type: 'purpose', claim: ask.purpose, ...said },
      ...(ask.feature ? [{ claim_id: 'c2', type: 'feature', claim: ask.feature, ...said }] : []),
    ],
  }
}

const makes = anyOf(
  `build, create, make, code, develop, design, write, describe, need, want, baue, bau, bauen, erstelle, erstellen, mach, mache, machen,
  programmiere, programmieren, entwickle, entwickeln, beschreibe, beschreiben, brauche, möchte, construye, crea, crear, haz, desarrolla,
  programa, describir, quiero, necesito, construis, crée, créer, fais, développe, programme, décrire, voudrais, costruisci, crea, fai,
  sviluppa, voglio, construa, crie, faça, quero`,
  'i',
)
const software = anyOf(
  `app, apps, application, website, site, web page, webpage, landing page, homepage, game, calculator, dashboard, chatbot, bot, tool, to-do list,
  todo list, program, project, anwendung, webseite, internetseite, spiel, taschenrechner, to-do-liste, programm, projekt, aplicación, aplicacion,
  página web, pagina web, sitio web, juego, proyecto, appli, site web, page web, jeu, projet, applicazione, sito, progetto, aplicativo, projeto`,
  'i',
)
const makesInOtherScripts =
  /(?:做|建|写|寫|开发|開發|创建|制作|製作|设计).*(?:应用|應用|网站|網站|网页|網頁|程序|游戏|app)|(?:アプリ|サイト|ゲーム).*(?:作|開発)|(?:앱|웹사이트|게임).*(?:만들|개발)|(?:сделай|создай|напиши).*(?:приложение|сайт|игру)/i

/** It may want something built, which a model then has to tell from a mere mention. */
export function maySpeakOfBuild(text: string): boolean {
  return (makes.test(text) && software.test(text)) || makesInOtherScripts.test(text)
}
