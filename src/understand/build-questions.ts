import { isBuilding } from '#builder/lock'
import type { Chat } from '#core/records'
import { changeAsk } from '#rules/asks/change-asks'
import { folded, isOf } from '#rules/asks/order-words'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'
import { read } from '#wishes/read'

/**
 * A question, or a thank-you, in a chat whose build is finished. It wants words and nothing else, so no model has to say
 * what it means. "Can you make it blue?" and "How about a dark mode?" want more.
 */
export function asksAboutBuild(text: string, chat: Chat): boolean {
  const { buildJob: job, conv20 } = chat
  if (!job || Object.keys(job.files ?? {}).length === 0) return false
  if (isBuilding(chat) || isInFlightJobStatus1(job.status)) return false
  if (conv20 && !['LISTENING', 'BUILDING'].includes(conv20.stage)) return false
  const message = text.trim()
  if (!message || message.length > longest || /\n/.test(message)) return false
  if (saysThanks(message)) return true
  const said = folded(message).replace(/^[¿¡\s]+/, '')
  const isQuestion = opens.test(said) || inChinese.test(said)
  return isQuestion && !wishes.test(said) && !changeAsk(message, true) && read(message, chat).sure.length === 0
}

/** The whole message is a kind word. */
export function saysThanks(text: string): boolean {
  const words = folded(text)
    .split(/[^\p{L}']+/u)
    .filter(Boolean)
  return words.length > 0 && words.length <= 6 && words.every(thanks)
}

const longest = 200

const thanks = isOf(
  `thanks, thank, you, thx, great, cool, nice, super, perfect, awesome, wow, love, it, looks, good, very, much, so, works, that, danke, schon, toll, sieht, gut, aus,
  sehr, gracias, muchas, genial, perfecto, merci, beaucoup, parfait, grazie, mille, obrigado, obrigada, 谢谢, 谢谢你, 很好, 太好了`,
)
const opens =
  /^(?:what|what's|how|why|which|who|when|where|does|do|did|is|are|was|were|has|explain|describe|was|wie|warum|wieso|weshalb|welche[rsnm]?|wer|wann|wo|wofur|ist|sind|hat|funktioniert|erklare?|que|como|por que|cual|cuales|quien|cuando|donde|es|funciona|explica|qu'est-ce|comment|pourquoi|quel|quelle|quels|quelles|est-ce|ou|explique|cosa|come|perche|quale|dove|o que|por que|qual|onde)(?![\p{L}\d])/u
const inChinese = /^(?:这|它|为什么|怎么|什么|哪).*[吗呢?？]$|(?:是什么|怎么用|为什么)[?？]?$/
/** These ask for something to be done, in the form of a question. */
const wishes =
  /^(?:how|what) about|^why (?:not|don't|can't)|^wie war|^que tal|^(?:is|are) (?:it|there) (?:possible|a way)|(?<!\p{L})(?:can you|could you|would you|kannst du|konntest du|puedes|podrias|peux-tu|instead|add|change|fix|remove|delete|rename|replace|rewrite|rebuild|convert|make|send|write|create|build a|remind|search|look up|mail|e-?mail|calendar|weather|news|andern|hinzufugen|entfernen|mach|mache|schick|erinner\p{L}*|suche?|wetter|nachrichten)(?!\p{L})/u
