/*
 * Reads short messages about building an app by matching them against fixed wordings in several
 * languages. `buildAsk` splits a message into the order and the sentences behind it. Those must
 * all pass `isDescription`, while `readOrder` runs the order through the list of patterns and cuts
 * the hit into a purpose and features. Anything that doesn't fit gives null. The predicates at the
 * end work apart from this: `wholly` makes a pattern of set phrases, and `wholeMessage` evens out
 * the text before testing it, so a single word outside the phrases makes them false.
 */
import { asWritten, bare } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'
import { begunLarge, oneLine } from '#rules/text'

/** An order to build an app, in words that leave nothing open. */
export interface BuildAsk {
  /** "a to-do list with categories", as the user wrote it. */
  wanted: string
  /** "a to-do list", and what is said of it behind that. */
  purpose: string
  /**
   * At most one entry comes from the order itself. One more follows for each further sentence, in
   * the order written; it is empty if nothing else is said.
   */
  features: string[]
}

/**
 * This and the lists below are bare alternations, so they have to be wrapped in a group wherever
 * they go into a pattern. Otherwise the first `|` would split the whole pattern.
 */
const apps =
  '(?:web|mobile|to-?do|todo|pwa)?[ -]?app(?:lication)?|web ?site|web ?page|landing page|home ?page|browser game'
/**
 * The wider list stands only behind "build", "code", "program" and "develop". "Build a calculator"
 * is thus an order, while "make a calculator" matches nothing, since "make" and "create" take only
 * `apps`.
 */
const built = `${apps}|to-?do[ -]list|todo list|task list app|calculator|chess game|(?:snake|tetris|pong|memory|tic-tac-toe|minesweeper|breakout|2048)(?: game| clone)?|(?:discord|telegram|slack) bot`
/**
 * An article is required, so "build app" isn't taken. The Italian ones bring their own space,
 * because "un'" joins the next word directly; the Italian pattern therefore has no space behind
 * the article, and the others do.
 */
const articles = {
  en: '(?:an?|my|our|the|some)',
  de: '(?:eine?n?|meine?n?|unsere?n?|die|den)',
  es: '(?:una?|mi|nuestra)',
  fr: '(?:une?|mon|ma|notre)',
  it: "(?:un[ao]? |un'|la mia |il mio )",
  pt: '(?:uma?|meu|minha)',
}
/**
 * The hyphenated prefix takes compounds such as "wetter-app". "Wetter app" in two words gets
 * through as well, with "wetter" read as one of the `adjectives`.
 */
const germanApps =
  '(?:[a-z]+-)*app|web-?app|web-?seite|web-?site|internetseite|homepage|landing-?page|to-?do-?liste|taschenrechner|browserspiel'
/**
 * A plain "web" counts as a site: "haz una web para mi tienda". The Spanish patterns allow no
 * adjective in front of the thing, only "sencilla" or "simple" behind it.
 */
const spanishApps = 'app(?: web)?|aplicacion(?: web| movil)?|pagina web|sitio web|web|juego de navegador'
const frenchApps = 'appli(?:cation)?(?: web| mobile)?|app|site(?: web| internet)?|page web|jeu de navigateur'
const italianApps = 'app|applicazione(?: web)?|sito(?: web| internet)?|pagina web'
const portugueseApps = 'app|aplicativo(?: web)?|aplicacao(?: web)?|site|pagina web'

/** Up to five words between the article and the thing: "a small, colourful app", but no "poem about an app". */
const adjectives =
  "(?:(?!(?:an?|the|about|of|for|with|called|to|in|on|from|uber|mit|von|fur|dem|den|der|die|das|aus|zu|avec|pour|sur|con|per|su) )[\\p{L}\\d'-]+,? ){0,5}?"
/** Behind the thing, only what goes on about it: "an app icon" is no app. */
const goesOn = (words: string) => `(?<rest>$|[,:;—–]| - | (?:${words})(?![\\p{L}\\d]))`

/**
 * `goesOn` wants a space in front of these and no letter or digit behind, so "an app for" goes on
 * while "an app form" doesn't.
 */
const english = 'for|with|that|which|where|to|in|using|so|called|named|about|on|like|from|whose|and'
/** What nobody builds out of wood, and "make" would only write down. */
const small = {
  en: '(?:shopping|grocery|packing|task|check|wish)[ -]?list|(?:habit|budget|expense|time|workout|mood|calorie|water)[ -]tracker|timer|stopwatch|countdown|quiz|(?:unit|currency) converter|pomodoro(?: timer)?|dashboard|browser game',
  de: '(?:einkaufs|pack|aufgaben|check|wunsch)-?liste|haushaltsbuch|stoppuhr|countdown|timer|quiz|(?:wahrungs|einheiten)?-?rechner|dashboard|(?:[a-z]+-)?tracker|spiel',
  es: 'lista de (?:la )?(?:compras?|tareas)|calculadora|cronometro|temporizador|quiz|juego|conversor|panel',
  fr: 'liste de (?:courses|taches)|calculatrice|chronometre|minuteur|quiz|jeu|convertisseur',
}
/**
 * Tried from the top, and the first hit decides. Each pattern captures `what`, from the article
 * through to the thing, and `rest`, which is only the first bit behind it and not all that
 * follows. The words are spelled small and without accents, so a pattern has to be run on the
 * result of `bare`, not on the message itself.
 */
const orders: readonly RegExp[] = [
  `^(?:build|code|program|develop)(?: (?:me|us))? (?<what>${articles.en} ${adjectives}(?:${small.en}))${goesOn(english)}`,
  `^(?:baue?|programmiere?|entwick(?:le|el))(?: (?:mir|uns|bitte))* (?<what>${articles.de} ${adjectives}(?:${small.de}))${goesOn('fur|mit|die|der|das|wo|zum|zur|um|uber|wie|und|namens')}`,
  `^(?:construye|desarrolla|programa)(?:me|nos)? (?<what>${articles.es} (?:${small.es}))${goesOn('para|con|que|donde|en|sobre|como|de|sencilla|simple|llamada')}`,
  `^(?:construis|developpe|programme|code)(?:[ -](?:moi|nous))? (?<what>${articles.fr} ${adjectives}(?:${small.fr}))${goesOn('pour|avec|qui|que|ou|sur|comme|de|simple')}`,
  // A page for somebody's shop is one on the web.
  `^(?:make|create|design|build)(?: (?:me|us))? (?<what>an? ${adjectives}page)(?<rest> for (?:my|our) )`,
  `^(?:mache?|erstelle?|baue?|gestalte)(?: (?:mir|uns|bitte))* (?<what>eine ${adjectives}seite)(?<rest> fur (?:mein|unser)\\w* )`,
  `^(?:haz|crea|disena|construye)(?:me|nos)? (?<what>una pagina)(?<rest> (?:para|de|sobre) (?:mi|nuestr[oa]) )`,
  `^(?:fais|cree|concois|construis)(?:[ -](?:moi|nous))? (?<what>une ${adjectives}page)(?<rest> pour (?:mon|ma|notre) )`,
  `^(?:build|code|program|develop)(?: (?:me|us))? (?<what>${articles.en} ${adjectives}(?:${built}))${goesOn(english)}`,
  `^(?:make|create|write|design|generate)(?: (?:me|us))? (?<what>${articles.en} ${adjectives}(?:${apps}))${goesOn(english)}`,
  `^(?:baue?|programmiere?|entwick(?:le|el)|erstelle?|mache?|schreibe?)(?: (?:mir|uns|bitte))* (?<what>${articles.de} ${adjectives}(?:${germanApps}))${goesOn('fur|mit|die|der|das|in der|in dem|wo|zum|zur|um|uber|wie|und|namens')}`,
  `^(?:(?:mir|uns|bitte) )*(?<what>${articles.de} ${adjectives}(?:${germanApps})) (?:bauen|programmieren|entwickeln|erstellen|machen|schreiben)${goesOn('mit|die|der|das|wo')}`,
  `^(?:construye|crea|haz|desarrolla|programa|disena)(?:me|nos)? (?<what>${articles.es} (?:${spanishApps}|lista de tareas))${goesOn('para|con|que|donde|en|sobre|como|de|sencilla|simple|llamada')}`,
  `^(?:cree|construis|fais|developpe|programme|code|concois)(?:[ -](?:moi|nous))? (?<what>${articles.fr} ${adjectives}(?:${frenchApps}))${goesOn('pour|avec|qui|que|ou|sur|comme|de|simple|appelee?')}`,
  `^(?:costruisci|crea|fai|fam|sviluppa|programma)(?:mi|ci)? (?<what>${articles.it}${adjectives}(?:${italianApps}))${goesOn('per|con|che|dove|su|come|di|semplice')}`,
  `^(?:construa|crie|cria|faca|faz|desenvolva|programe)(?:-me)? (?<what>${articles.pt} (?:${portugueseApps}))${goesOn('para|com|que|onde|sobre|como|de|simples')}`,
  '^(?:[给給为為]我|替我)?(?:做|创建|創建|开发|開發|搭建|制作|製作|编写|建)(?:出|好)?(?<what>(?:一?[个個款份])?[^，,。\\n]{0,24}?(?:应用程序|应用|應用|小程序|网站|網站|网页|網頁|网页游戏|app))(?<rest>$|[，,：:])',
  '^(?<what>[^、。\\n]{0,30}?(?:アプリ|ウェブサイト|webサイト|ホームページ))を?(?:作って|つくって|作成して|開発して)(?<rest>(?:くれ|ほしい|いただけ).*)?$',
  '^(?<what>.{0,30}?(?:앱|웹사이트|홈페이지))(?:을|를)? ?(?:만들어|개발해)(?<rest> ?(?:줘|주세요|줄래))?$',
].map((pattern) => new RegExp(pattern, 'u'))

/** What it's to have besides. What it does, and whom it's for, belong to what it is. */
const feature = /[,:;—–，：]| (?:with|mit|con|avec|com)(?= )/

/**
 * Counted in characters after trimming. A longer message is turned away before any pattern runs on
 * it.
 */
const longest = 800
/** Sentences behind the order that only go on describing: "It should have categories." */
const describes = anyOf(
  `should, must, needs, need, has to, have to, can, could, want, would like, with, add, include, soll, sollte, sollen, muss, müssen, kann, können,
  möchte, mit, debe, debería, tiene que, pueda, puedan, quiero, con, doit, devrait, peut, puisse, je veux, avec, deve, dovrebbe, può, precisa`,
  'i',
)
/**
 * Looked for anywhere in the sentence, since Chinese and Japanese put no spaces between words.
 */
const describesInOtherScripts = /要|可以|需要|支持|能|ほしい|できる/
/** They speak to the assistant, or take something back: that's for a model to read. */
const says = anyOf(
  `not, no, never, without, don't, doesn't, isn't, instead, you, tell, explain, first, before, then, kein, keine, keinen, nicht, ohne, statt, du,
  dir, erst, zuerst, dann, erkläre, sag, sin, primero, antes, luego, explica, dime, tú, pas, sans, d'abord, avant, explique, non, senza, prima`,
  'i',
)
const saysInOtherScripts = /不|没|別|别|先|告诉|ない/

/**
 * Refusing comes first and outweighs the rest: "It should not need a login" has "should", but
 * "not" rules it out. A bullet point passes without any describing word, so "- dark mode" is
 * enough.
 */
function isDescription(sentence: string): boolean {
  if (/[?？]$/.test(sentence) || says.test(sentence) || saysInOtherScripts.test(sentence)) return false
  return /^[-*•]\s/.test(sentence) || describes.test(sentence) || describesInOtherScripts.test(sentence)
}

/**
 * "- dark mode." is cut to "dark mode" before its beginning is set. Question marks needn't be
 * stripped, as `isDescription` has refused such sentences by then.
 */
const asClaim = (text: string) => begunLarge(text.replace(/^[-*•\s]+|[\s.!。！]+$/g, ''))

/**
 * All or nothing: one sentence that isn't a description makes the whole result null, even if the
 * order itself is clear. Nothing the user said is dropped in silence that way.
 */
export function buildAsk(text: string): BuildAsk | null {
  const message = text.trim()
  if (message.length > longest) return null
  // "Build a to-do app. It should sync.\n- dark mode" gives three parts. The lookbehinds leave the
  // closing mark on its sentence, which the tests for a question mark rely on. A full stop with no
  // space behind it, as in "2.0", doesn't split, whereas 。！？ do so without one.
  const [order = '', ...others] = message.split(/\s*\n+\s*|(?<=[.!?])\s+|(?<=[。！？])\s*(?=\S)/)
  if (!others.every(isDescription)) return null
  const ask = readOrder(order)
  return ask && { ...ask, features: [...ask.features, ...others.map(asClaim)] }
}

/**
 * Matching and cutting are done on `said`; only `written` goes back to the order for the user's
 * own wording. Positions found in `said` must therefore not be used on `order`.
 */
function readOrder(order: string): BuildAsk | null {
  // "With React or Vue?" asks for advice.
  if (/[?？]$/.test(order) && /(?<!\w)(?:or|oder|o|ou)(?!\w)|还是/.test(order.toLowerCase())) return null
  // Without its closing colon, "Build an app:" doesn't carry the colon into `wanted`.
  const said = bare(order.replace(/:$/, ''), true)
  for (const pattern of orders) {
    const found = pattern.exec(said)
    const what = found?.groups?.what
    if (!found || !what) continue
    const start = said.indexOf(what)
    // A verb may stand behind what is wanted.
    const isVerbLast = found.index === start || /^(?:(?:mir|uns|bitte) )+$/.test(said.slice(0, start))
    // With the verb last, what follows `what` is the verb, as in "eine app bauen" or the Japanese
    // and Korean orders, so it is left out here. With the verb first, all that follows belongs to
    // the wish.
    const whole = isVerbLast ? what : said.slice(start)
    const from = whole.slice(what.length).search(feature)
    // In "build a to-do list with categories", `what` is the 12 characters "a to-do list", and
    // `feature` hits at 0 behind them. So `end` is 12, the purpose is "a to-do list" and `more` is
    // "with categories". In "an app for my plants" nothing hits, `from` is -1, and the purpose is
    // the whole.
    const end = from < 0 ? whole.length : what.length + from
    const [purpose, more] = [whole.slice(0, end), whole.slice(end).replace(/^[\s,:;—–，：]+/, '')]
    const written = (part: string) => oneLine(asWritten(order, part))
    // "Kannst du mir eine App bauen, die meine Pflanzen zählt?"
    const [, behind = ''] = (isVerbLast && /^[\s,:;—–]+([a-z].*)$/.exec(said.slice(endOfVerb(found)))) || []
    // Only one of the two can be filled: `more` is empty when the verb is last, and `behind` is
    // empty when it isn't.
    const features = [more, behind].filter(Boolean).map(written)
    return {
      wanted: [written(whole), ...(behind ? [written(behind)] : [])].join(', '),
      purpose: begunLarge(written(purpose)),
      features: features.map(begunLarge),
    }
  }
  return null
}

/**
 * For "eine app bauen, die pflanzen zahlt" the match is 15 characters long with the comma as
 * `rest`, so this gives 14 and the slice begins at the comma. A `rest` that took no part in the
 * match counts as 0.
 */
const endOfVerb = ({ index, 0: all, groups }: RegExpExecArray) => index + all.length - (groups?.rest?.length ?? 0)

/** Nothing but a go-ahead, however often it is said: "Ja, leg los!" */
const goAhead = wholly(
  `yes|yep|yeah|yup|sure|ok|okay|go|go ahead|go on|go for it|do it|(?:just )?(?:build|run|make|start|create) (?:it|this|that)|start building|start|build|build now|now|please|proceed|approved|confirm(?:ed)?|perfect|great|good|looks (?:good|great|fine)|sounds good|lets go|let's go|that's (?:right|it|what i want)|i want that|` +
    `ja|jawohl|klar|gerne?|genau|passt(?: so)?|super|los|los geht'?s|leg(?:e)? los|fang(?:e)? an|mach(?:e)?(?: es| das)?|baue?(?: es| das| sie)?|jetzt|bitte|so machen wir(?:'s| es)|einverstanden|` +
    `si|claro|vale|dale|adelante|hazlo|empieza|construyel[oa]|perfecto|de acuerdo|venga|oui|d'accord|vas-y|allez-y|c'est parti|parfait|commence|construis-l[ea]|certo|va bene|procedi|fallo|inizia|sim|pode (?:fazer|comecar)|faca isso|vamos|` +
    `tak|evet|да|давай|так|是|是的|对|對|好|好的|好啊|可以|行|开始|開始|开始吧|開始吧|开始做|做吧|就这样|就這樣|没问题|はい|お願いします|作って|始めて|네|예|좋아요?|시작해(?: 줘|줘)?|만들어(?: 줘|줘)?|نعم|हाँ`,
)
/** These order a build also when nothing has just been asked. */
const starts = wholly(
  `(?:go ahead and )?(?:start|begin) building(?: it| now)?|(?:now )?build it(?: now)?|start (?:the|my) build|bau(?:e)? es(?: jetzt)?|fang(?:e)? an zu bauen|leg(?:e)? los|empieza a construir|construyel[oa]|commence a construire|开始构建|开始做`,
)
/**
 * "Stop" and "cancel" are in `stops` too, so `declinesBuild` and `stopsBuild` both say yes to
 * them. Which one is meant depends on what is going on when the message comes.
 */
const declines = wholly(
  `no|nope|nah|not (?:yet|now|like this|that)|(?:better|rather) not|don't|don't build (?:it|that|this)|do not build (?:it|that)|no thanks?|thanks|thank you|cancel|never ?mind|forget it|stop|` +
    `nein|noch nicht|nicht so|(?:lieber|besser|doch|bitte) nicht|lass (?:es|das)|vergiss es|danke|mejor no|todavia no|no lo hagas|gracias|dejalo|non|pas encore|merci|laisse tomber|nao|ainda nao|nie|нет|ні|不|不要|不用|不用了|先不要|算了|いいえ|やめて|아니요?|لا|नहीं`,
)
/** Said while a build runs. */
const stops = wholly(
  `(?:please )?(?:stop|cancel|halt|abort|pause)(?: (?:it|that|this|now|building(?: it)?|the build|everything))?(?:,? please)?|wait|hold on|` +
    `(?:bitte )?stopp?(?:,? bitte)?|halt|abbrechen|brich ab|brich(?: es| das| den bau)? ab|anhalten|halt an|hor(?:e)? auf|warte(?: mal)?|` +
    `para|parad|detente|detenlo|cancela(?:lo)?|espera|arrete(?:s|z)?(?: ca| tout)?|annule|attends|ferma(?:ti|lo)?|annulla|aspetta|pare|cancele|espere|` +
    `停|停下|停止|停一下|取消|等等|等一下|止めて|やめて|ストップ|待って|멈춰|중지|그만|стоп|остановись`,
)
const plan = wholly(
  `(?:show|see|view|what's|what is)(?: me)? (?:the|your) plan(?: again)?|(?:zeig(?:e)?|wie ist|was ist)(?: mir)? (?:den|der) plan(?: noch (?:ein)?mal)?|(?:muestra(?:me)?|ensename) el plan|montre-moi le plan|(?:给我)?看(?:一下|看)?计划`,
)

/** `wholly` takes a message of these alone, with commas between them or not. */
function wholly(words: string): RegExp {
  // The outer group keeps `^` and `$` around all the alternatives. Phrases may repeat, but need a
  // space or comma between them: "yes, build it" passes, "yes but blue" doesn't.
  return new RegExp(`^(?:${words})(?:[\\s,，、]+(?:${words}))*$`, 'u')
}

const short = 80
/**
 * The pattern is made once and used for each call. That works because it has no `g` flag, with
 * which `test` would remember its last position.
 */
const wholeMessage = (pattern: RegExp) => (text: string) => {
  // A question is no answer: "ok?" is refused although "ok" is in the list.
  if (text.length > short || /[?？]\s*$/.test(text)) return false
  // NFD splits the accents off so they can be removed, turning "sí" into "si", the way the lists
  // spell it. NFC then has to put Korean syllables together again, or none of the Korean phrases
  // would match. Stops become spaces, so "Ja! Leg los." is tested as "ja leg los".
  return pattern.test(
    text
      .normalize('NFD')
      .replace(/[\u0300-\u036f]/g, '')
      .normalize('NFC')
      .toLowerCase()
      .replace(/[’‘`]/g, "'")
      .replace(/[.!;。！¡\s]+/g, ' ')
      .trim(),
  )
}

export const saysGoAhead: (text: string) => boolean = wholeMessage(goAhead)
/**
 * Narrower than `saysGoAhead`: "leg los" and "build it" pass both, a mere "yes" only that one.
 */
export const ordersStart: (text: string) => boolean = wholeMessage(starts)
export const declinesBuild: (text: string) => boolean = wholeMessage(declines)
export const stopsBuild: (text: string) => boolean = wholeMessage(stops)
export const asksForPlan: (text: string) => boolean = wholeMessage(plan)
