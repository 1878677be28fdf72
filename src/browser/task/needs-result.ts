import { bare } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'
import { isQuestion } from '#wishes/answers'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** Whether a site is only to be opened: then nobody has to plan anything. */

const address = /https?:\/\/\S+|(?<![\w.-])(?:[a-z\d-]+\.)+[a-z]{2,}(?:[/:]\S*)?/g

const opening =
  /^(?:open(?: up)?|go(?: back)? to|visit|navigate to|load|bring up|pull up|take me to|offne|rufe?|gehe? (?:auf|zu|zur|zum)|besuche?|abre|abrir|ve al?|ir al?|visita|ouvre|va sur|visite|apri|vai (?:a|su)|abra|otworz|открой|打开|打開|访问|訪問)(?![a-z])|(?:を)?(?:開いて|ひらいて)$/
const small =
  /(?<![a-z])(?:the|a|an|my|at|on|in|of|site|website|web|page|homepage|home|up|die|der|das|den|dem|meine?|seite|webseite|startseite|auf|bei|von|vom|el|la|los|las|mi|en|de|del|al|pagina|sitio|le|les|sur|il|lo|sul)(?![a-z])|网站|網站|网页|首页|的/g

const results = anyOf(
  `click, type, fill, search, find, press, submit, log in, login, sign in, signin, watch, play, download, upload, attach, buy, book, send, post, scroll, select, choose, enter,
  write, create, generate, make, add, configure, set up, setup, build, deploy, publish, release, connect, install, run, execute, solve, answer, complete, finish, research,
  investigate, analyse, analyze, summarise, summarize, review, grade, check, compare, translate, launch, share, edit, update, delete, remove, rename, commit, push, merge,
  export, import, assignment, homework, schoolwork, ask, tell, say, chat, message, question, order, heading, title`,
)
const joined = anyOf('and, then, und, dann, y, luego, et, puis, 然后, 然後, 并, 再, 找, 搜索')
const ofSite = /(?:site|website|page|board|seite|pagina|sitio|网站|網站|网页)$/

/** Opening a site is all that is wanted. Whatever isn't plainly that needs a result, in any language. */
function opensOnly(instruction: string): boolean {
  const said = bare(instruction)
  const rest = said.replace(address, ' ')
  const hasAddress = rest !== said
  if (!opening.test(rest.trim()) && !opening.test(said)) return hasAddress && !/[\p{L}\p{N}]/u.test(rest)
  const named = rest.trim().replace(opening, ' ').replace(small, ' ')
  // What follows a comma is something else that is to be done. "The chat site" is a place.
  if (/[,;，；、]/.test(named) || joined.test(named)) return false
  if (results.test(named) && !ofSite.test(rest.trim())) return false
  return (named.match(/[\p{L}\p{N}]+/gu) ?? []).length <= (hasAddress ? 1 : 4)
}

export function lvTaskNeedsResult10(instruction: string): boolean {
  return textOf(instruction).trim() !== '' && !opensOnly(instruction)
}

/** In each language by which we know what an order looks like. “Why don't you book it?” and “How about a table at eight?” ask for no fact. */
const asksFact =
  /^(?:how (?:much|many|long|late|far|old|cold|warm|hot|big|large|small|high|tall|deep|heavy|fast)|when|where|which|(?:is|are) there|(?:is|are|does|has) (?:the|my|it)|what (?:does|do|did|is|are|was|were|time)|wann|wo|(?:ist|sind|hat|haben) (?:der|die|das|meine?)|wie (?:viele?|lange|spät|hoch|teuer|weit|alt)|was (?:kostet|kosten|steht|ist)|welche[rsnm]?|combien|quand|y a-t-il|où|(?:à )?quelle?s?|quant[oaie]|quando|dove|(?:a )?che ora|qual[ei]?|cuánt[oa]s?|cuándo|dónde|(?:a )?qué horas?|cuál(?:es)?|quant[oa]s?|onde|que horas|qua(?:l|is)|hoe (?:laat|lang|ver|duur)|hoeveel|wanneer|waar|wat kost|hvornår|hvor|hvad koster|når|hva koster|när|var|hur (?:mycket|många|länge)|vad kostar)(?!\p{L})/iu

/**
 * “What does X cost there?”, and nothing else: then nobody has to ask what is to be different afterwards. Where anything more is said, or in a
 * language of which we don't know its orders, a model tells.
 */
export function asksOnly(instruction: string): boolean {
  const said = instruction
    .replace(/\(?https?:\S+/g, ' ')
    .replace(/^[\s¿]+/, '')
    .trim()
  return (
    asksFact.test(said) &&
    /^[^?？!\n;]+[?？]$/u.test(said) &&
    !/(?<!\d)\.\s|: /.test(said) &&
    isQuestion(said) &&
    !isToldAsOrder(said) &&
    !says(said, 'errand', 'onsite', 'send')
  )
}
