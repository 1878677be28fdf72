import { withoutPoliteness } from '#rules/asks/politeness'
import { oneLine } from '#rules/text'

/** What is to be done while the user is away. */
export interface BackgroundAsk {
  choice: '' | 'build' | 'browse'
  /** Empty when it's the question before that is meant. */
  prompt: string
}

const command = /^\/background(?:\s+(build|browse))?\s+(.*)$/s

/**
 * "In the background" is as often said of a picture, so it's an order only with a word for answering beside it, at one end
 * of the message, and with a mark between the two.
 */
const orders = [
  '(?:answer|do|run|research|check|handle|work on|look into|look up|find out|think about)(?: (?:this|that|it|the following))?(?: question)?(?: for me)? in the background(?:,? please)?',
  '(?:beantworte|beantwort|mach|mache|erledige|erledig|recherchiere|recherchier|klär|kläre|prüfe|prüf|antworte)(?: (?:mir|das|dies|diese frage|es|mal|bitte|folgendes))* im hintergrund',
  '(?:responde|respóndeme|contesta|contéstame|hazlo|haz esto|investiga|investígalo|averigua)(?: (?:esto|eso|a esto|lo siguiente|esta pregunta))? en segundo plano(?:,? por favor)?',
  "(?:réponds|répondez|fais|fais-le|cherche|recherche)(?: (?:ça|cela|à ça|à cette question|ceci))? en arrière-plan(?:,? (?:s'il te plaît|s'il vous plaît))?",
  '(?:rispondi|fallo|cerca|ricerca)(?: (?:a questo|questo|a questa domanda))? in (?:background|sottofondo)(?:,? per favore)?',
  '(?:responde|responda|faz|faça|pesquisa|pesquise)(?: (?:isto|isso|a isto|a isso|a esta pergunta))? em segundo plano(?:,? por favor)?',
]
const atTheStart = new RegExp(`^(?:${orders.join('|')})(?:\\s*[:–—-]\\s*(.*)|\\s*[.!?]*)$`, 'iu')
/** "Research in the background which kettle is best": a question needs no mark before it. */
const withQuestion = new RegExp(
  `^(?:${orders.join('|')})[\\s,]+((?:which|what|who|how|why|where|when|whether|if|welche[rsnm]?|was|wer|wie|warum|wo|wann|ob|qué|cuál|quién|cómo|por qué|dónde|si|quel(?:le)?s?|comment|pourquoi) .*)$`,
  'iu',
)
const atTheEnd = new RegExp(`^(.{3,}?[.?!…:;,–—-])\\s*(?:and |und |y )?(?:${orders.join('|')})\\s*[.!]*$`, 'iu')
const chinese =
  /^(?:请|請)?(?:在)?(?:后台|後台|后臺|後臺)(?:帮我|幫我)?(?:回答|处理|處理|研究|查)(?:一下)?(?:这个问题|這個問題|这个|這個)?(?:[：:，,]\s*(.*)|[。！!]*)$/

/** Null for every other message. */
export function backgroundAsk(text: string): BackgroundAsk | null {
  const [whole, choice = '', rest = ''] = command.exec(text.trim()) ?? []
  if (whole) return { choice: choice as BackgroundAsk['choice'], prompt: rest.trim() }
  const message = withoutPoliteness(oneLine(text))
  if (message.length > 4000) return null
  const found =
    atTheStart.exec(message) ?? withQuestion.exec(message) ?? chinese.exec(message) ?? atTheEnd.exec(message)
  return found && { choice: '', prompt: (found[1] ?? '').replace(/[,:;–—-]\s*$/, '').trim() }
}

const again =
  /^(?:please |bitte |por favor,? )?(?:(?:just )?(?:try|do|run|start) (?:it |that |this )?(?:once )?(?:again|once more|over)|retry|again|(?:versuch(?:e|s)?|mach|probier(?:e)?)(?:'s| es| das)? ?(?:bitte )?(?:noch ?mal|nochmals|noch einmal|erneut)|noch ?mal|noch einmal|(?:inténtalo|prueba|hazlo) (?:de nuevo|otra vez)|otra vez|réessaie|essaie encore|riprova|tenta (?:de novo|outra vez)|再试一次|再試一次|重试|重試|もう一度|다시(?: ?(?:시도(?: ?해)?|해)(?: ?(?:줘|주세요))?)?)(?: please| bitte| por favor)?[.!。！]*$/iu

export function wantsAgain(text: string): boolean {
  return again.test(oneLine(text).replaceAll('’', "'"))
}
