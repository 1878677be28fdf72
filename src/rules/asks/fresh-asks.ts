import { asksWhatToBuy } from '#rules/asks/buying-asks'
import { withoutFormWish } from '#rules/asks/form-wishes'
import { asksForPlaces } from '#rules/asks/nearby-asks'
import { socialQuery } from '#rules/asks/social-asks'
import { anyOf } from '#rules/phrases'
import { cut, oneLine, textOf } from '#rules/text'

/** An order to search, in front of what is looked for. */
const order =
  /^(?:please\s+|bitte\s+|por favor,?\s+)?(?:can you\s+|could you\s+|kannst du\s+)?(?:search (?:the )?(?:web|internet|net)|search online|web search|google|look (?:it |this )?up online|suche? im (?:netz|internet|web)|such im (?:netz|internet|web)|google mal|busca en (?:internet|la web|línea)|cherche sur (?:internet|le web)|cerca su internet|pesquise na internet|fact[- ]?check|上网查一?下?|网上搜索?一?下?|搜索一?下?|ネットで(?:検索|調べ)て?)(?![a-z])[\s,:：]*(?:for |about |nach |ob |por |über |sur )?/i

/** What is another thing each day, however it is asked for. */
const byTheDay = anyOf(
  `next season, next episode, release date, sunset, sunrise, sun set, sun rise, petrol prices,
  gas prices, fuel prices, mortgage rates, interest rates, spritpreis, spritpreise, benzinpreis, benzinpreise, dieselpreis,
  sonnenuntergang, sonnenaufgang, sonne unter, sonne auf, nächste staffel, nächste folge, precio de la gasolina,
  puesta de sol, in der tabelle, tabellenplatz, in the standings, top of the table, en la tabla, próxima temporada, tour dates, concert dates, earthquake, power outage, erdbeben, stromausfall, terremoto, news, headlines, weather, forecast, temperature outside, will it rain, is it raining, will it snow, who won, final score,
  live score, standings, stock price, share price, exchange rate, bitcoin price, price of bitcoin, latest version, latest release,
  box office, election results, traffic, league table, opening hours, open now, open today, next train, next bus, next match, next game,
  bundesligatabelle, bundesliga tabelle, bundesliga table, tabelle der bundesliga, clasificación de la liga, tabla de la liga, öffnungszeiten, hat offen, heute offen, jetzt offen, heute geöffnet, jetzt geöffnet, nächster zug, der nächste zug,
  nächstes spiel, das nächste mal, horario de apertura, próximo tren, próximo partido, nachrichten, schlagzeilen, wetter, wettervorhersage, regnet es, wird es regnen, schneit es,
  wer hat gewonnen, gewonnen, spielstand, tabellenstand, aktienkurs, börsenkurs, wechselkurs, neueste version,
  noticias, titulares, clima, pronóstico, va a llover, quién ganó, quien ganó, resultado del partido, precio del bitcoin,
  tipo de cambio, actualités, météo, va-t-il pleuvoir, qui a gagné, cours de l'action, taux de change,
  notizie, meteo, chi ha vinto, notícias, previsão do tempo, quem ganhou, nieuws, weerbericht, wie heeft gewonnen`,
  'i',
)
const byTheDayElsewhere =
  /机票|機票|油价|油價|日落|日出|比赛结果|比賽結果|新闻|新聞|天气|天氣|股价|股價|汇率|匯率|谁赢|誰贏|比分|ニュース|天気|株価|為替|誰が勝|뉴스|날씨|주가|환율|누가 이겼|новости|погода|курс (?:доллара|евро|валют)|кто (?:выиграл|победил)|أخبار|الطقس|मौसम|समाचार/i

/** A name may stand between the words that say so. */
const newest = [
  /(?<!\p{L})(?:when|what time) (?:does|do|is|will) (?:the )?sun ?(?:set|rise|go down|come up)/iu,
  /(?<!\p{L})(?:latest|newest|neueste[nrs]?|aktuelle|última|dernière) (?:[\p{L}\d.]+ ){0,3}(?:version|release|update|versión)(?!\p{L})/iu,
  /(?<!\p{L})(?:when (?:does|will|is) (?!an? ).{3,60} (?:come|coming|be|being) (?:out|released)|wann (?:kommt .{3,60} (?:raus|heraus)|erscheint)|cuándo (?:sale|se estrena))(?!\p{L})|什么时候(?:上映|发布|出)/iu,
  /^(?:(?:find|show|search for|such|zeig) (?:me |mir )?)?(?:(?:cheap|direct|günstige|billige|direkte) )?(?:flights?|flüge|vuelos|vols) (?:from|to|nach|von|a|de|desde|vers)(?!\p{L})/iu,
  /^(?:[Tt]rains?|[Bb]us(?:es)?|[Zz]ug|[Zz]üge|[Tt]ren(?:es)?|[Bb]ahn) (?:from|to|nach|von|a|de|desde) \p{Lu}/u,
  /^(?:is|ist) (?!(?:the|my|your|it|this|that|he|she|there|an?|das|die|der|es|mein|mum|mom|dad|mama|papa|everyone|anyone|jemand) )(?:[\p{L}\d]+ ){1,2}(?:down|offline|gestört)(?: (?:right now|now|today|gerade|heute))?\W*$/iu,
]

/** Who it is may be somebody else by now. "What's new?" alone is small talk. */
const changing = [
  /(?<!\p{L})(?:who is|who's|how old is|wer ist|wie alt ist|quién es|qui est|chi è|quem é) (?:(?:the|der|die|el|la|le|il|o|a|current|aktuelle|actual) ){0,2}(?:president|prime minister|chancellor|ceo|mayor|pope|(?:bundes)?(?:kanzler|präsident)(?:in)?|bürgermeister(?:in)?|papst|presidente|presidenta|canciller|alcalde|papa|président|premier ministre|maire|sindaco|(?:head )?coach of|manager of|trainer (?:von|des|der)|entrenador del?|entraîneur d[eu])(?!\p{L})/iu,
  /(?:总统|總統|总理|總理|首相|市长|市長)(?:是谁|是誰)|谁是.{0,12}(?:总统|总理|首相|市长)|(?:大統領|首相)は誰/,
  /^(?:what(?:'s| is) (?:new|happening)|was gibt(?:'s| es) (?:heute )?neues|was ist los|¿?qué hay de nuevo|quoi de neuf) (?:in|aus|en|à|au) \p{L}/iu,
]

/** With one of these a question is about these days. */
const these = anyOf(
  `recently, today, tonight, yesterday, last night, this week, this weekend, this month, this year, right now, currently, latest, newest,
  heute, heute abend, gestern, diese woche, dieses jahr, gerade, aktuell, aktuelle, aktueller, aktuellen, derzeit, neueste, neuesten,
  hoy, ayer, esta semana, este año, ahora, actual, actualmente, último, última, aujourd'hui, cette semaine, cette année,
  actuellement, actuel, oggi, ieri, questa settimana, attuale, hoje, ontem, agora, atual, vandaag, gisteren,
  next train, next bus, next flight, next match, next game, nächster zug, nächste zug, nächste bus, nächstes spiel, nächste spiel,
  próximo tren, próximo partido, prochain train, prochain match`,
  'i',
)
const theseElsewhere =
  /今天|昨天|昨晚|今晚|本周|这周|今年|现在|現在|最新|今日|昨日|오늘|어제|지금|최신|сегодня|вчера|сейчас|последн/i
const asked = anyOf(
  `who, what, which, when, where, how much, how many, did, is, are, was, has, wer, was, welche, welcher, welches, wann, wo, wie viel,
  wie hoch, wie steht, hat, ist, sind, quién, qué, cuál, cuándo, dónde, cuánto, qui, quel, quelle, quand, où, combien,
  chi, cosa, quale, quando, quanto, quem, qual, wie, wat, welke`,
  'i',
)
const askedElsewhere =
  /谁|誰|什么|甚麼|哪|多少|几|吗|何|どこ|いつ|いくら|누구|뭐|무엇|언제|어디|얼마|кто|что|какой|какая|когда|где|сколько/i

/** Whoever speaks of themselves, or wants something written, asks nothing of the web. */
const own = anyOf(
  `i, i'm, i've, i'll, me, my, mine, we, our, ich, mir, mich, mein, meine, meinen, meiner, wir, uns, unser, unsere, yo, mi, mis, me,
  nosotros, nuestro, je, j'ai, mon, ma, mes, nous, notre, io, mio, mia, miei, eu, meu, minha, ik, mijn,
  you, your, du, dir, dich, dein, deine, te, ti, estás,  tú, tu, vous, votre`,
  'i',
)
const ownElsewhere = /我|私|僕|俺|나는|내가|저는|(?<!\p{L})(?:я|мой|моя|мне|меня)(?!\p{L})/iu
/** "Tell me" speaks of nobody: what is wanted comes behind it. */
const handing =
  /^(?:please |bitte )?(?:(?:can|could) you |kannst du )?(?:(?:tell|give|show|send|get|bring) me|(?:sage?|gib|zeige?|schicke?|nenne?) mir|dime|dame|muéstrame|dis-moi|donne-moi)(?: bitte)? (?:(?:an? |the |eine[nr]? |die |un |una |une |le )?(?:(?:short|brief|quick|daily|kurze[nr]?) )?(?:summary|briefing|overview|digest|update|roundup|zusammenfassung|überblick|übersicht|resumen|résumé) (?:of|on|about|der|über|von|zu|de|des|sur) )?/i

/** What has been so for years is known without the web, also about weather and news. */
const lasting = anyOf(
  `why, difference, mean, means, meaning, define, definition, does, do, should, can, how to, history of, warum, unterschied,
  bedeutet, bedeutung, por qué, diferencia, significa, pourquoi, différence, signifie, perché, differenza, por que, diferença`,
  'i',
)
const making = anyOf(
  `write, poem, poetry, haiku, story, song, lyrics, essay, joke, translate, explain, code, function, script, imagine, rewrite, draft,
  what day, what date, what time is it, what time it is, the date, the time, schreib, schreibe, gedicht, geschichte, lied, witz, übersetze, übersetz, erkläre,
  erklär, stell dir vor, welcher tag, welches datum, wie spät, uhrzeit, escribe, poema, cuento, canción, traduce, explica, qué día,
  qué hora es, écris, poème, histoire, traduis, explique, quel jour, quelle heure est-il, scrivi, traduci, escreva, traduza`,
  'i',
)
const makingElsewhere =
  /写|寫|翻译|翻譯|解释|解釋|几点|幾點|星期几|几号|書いて|訳して|説明|何時|何曜日|напиши|переведи|объясни|который час/i

/** Something is to be written, explained or translated, which nobody has to look up. */
export function asksForWriting(message: string): boolean {
  return making.test(message) || makingElsewhere.test(message)
}

/** Whoever speaks of themselves or to the assistant. */
export function speaksOfSelf(message: string): boolean {
  return own.test(message) || ownElsewhere.test(message)
}

/** It is about these days. */
export function asksOfNow(message: string): boolean {
  return these.test(message) || theseElsewhere.test(message)
}

/** "Stop the news" wants none, and "note the price of bitcoin" a note. */
export const ordersOther: RegExp =
  /^(?:stop|pause|cancel|delete|remove|keep|note|save|track|log|stoppe?|lösche?|beende|notiere?|speichere?|borra|cancela|anota|apunta|guarda)(?!\p{L})/iu

const noSearch = [
  ordersOther,
  // "The weather was nice" tells it.
  /(?<!\p{L})(?:weather|wetter|tiempo|clima) (?:is|was|ist|war|es|estuvo|fue) [^?？]*$/iu,
  // What the user has to do today stands in their own lists.
  /^[\s¿¡]*(?:qué (?:tengo|tenemos|debo|hago)|was (?:steht|liegt) (?:\S+ )?an)(?!\p{L})/iu,
  // What there is to eat today stands on no page.
  /^[\s¿¡]*(?:what(?:'s| is)(?: there)? (?:for (?:dinner|lunch|breakfast)|to eat)|was gibt(?:'s| es) (?:\S+ )?(?:zu essen|zum \S+essen)|qué hay (?:de|para) (?:cena|comer|cenar))(?!\p{L})|[吃煮]什么|做什么[菜饭]/iu,
]

/** "Search the web for …" */
export function ordersSearch(text: string): boolean {
  return order.test(text.trim())
}

const longest = 240
const longestQuery = 200

/**
 * What to search the web for, where a message leaves no doubt that only the web knows: an order to search, or a question
 * about what is another thing each day. Null otherwise; a model may still find that a question needs it.
 */
export function webQuery(text: string): string | null {
  const whole = withoutFormWish(oneLine(textOf(text)).replaceAll('’', "'"))
  const message = whole.replace(handing, '')
  if (!message || message.length > longest || /https?:\/\//i.test(message)) return null
  const [ordered = ''] = order.exec(message) ?? []
  if (ordered) return queryOf(message.slice(ordered.length))
  if (asksForWriting(message)) return null
  if (asksWhatToBuy(message) || asksForPlaces(message)) return queryOf(message)
  if (speaksOfSelf(message) || noSearch.some((words) => words.test(message))) return null
  const social = socialQuery(message)
  if (social) return social
  if ([...changing, ...newest].some((ask) => ask.test(message))) return queryOf(message)
  const isNow = asksOfNow(message)
  const isDaily = (byTheDay.test(message) || byTheDayElsewhere.test(message)) && (isNow || !lasting.test(message))
  const hasMark = /[?？؟]/.test(message)
  const isQuestion = hasMark || asked.test(message) || askedElsewhere.test(message)
  // "News" and "Wetter Graz" ask too; whoever goes on about the weather in sentences makes small talk.
  const isKeywords = message.split(' ').length <= 6 && !/[.!…]/.test(message)
  const isQuestionOfNow = isNow && hasMark && (asked.test(message) || askedElsewhere.test(message))
  return (isDaily && (isQuestion || isKeywords)) || isQuestionOfNow ? queryOf(message) : null
}

/** How the answer is to look says nothing of what to look for. */
const asForm =
  /,? (?:in|as|als|en) (?:(?:\d+|a few|one|two|three|five|einem|zwei|drei|fünf|una|dos|tres|cinco) )?(?:short )?(?:bullet points?|bullets|points|sentences?|words|stichpunkten?|punkten|sätzen|satz|worten|puntos|frases?|palabras)[.!?]*$/i

function queryOf(asked: string): string | null {
  const words = asked.replace(asForm, '')
  // "Can you search the web?" names nothing to search for.
  if (!/[\p{L}\p{N}]/u.test(words)) return null
  return cut(words.trim(), longestQuery) || null
}
