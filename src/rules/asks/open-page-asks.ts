/*
 * Sorts a message by how much it leans on the page open beside the chat, or finds that it asks
 * nothing. openPageAsk runs its tests from the surest to the loosest: a page named outright, then
 * an order that makes sense only after something said before, then a question, which is split by
 * whether it is short and names a part of a page. pointsBack is a separate test for words such as
 * "it" that need something before them. Both read text made plain by bare or folded, so the
 * patterns are written in small letters without accents.
 */
import { bare, folded } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'

/**
 * How much a message has to do with the page that is open beside the chat: it names the page, it goes on from what was
 * said of it ("und was kostet das zweite?"), or it is a question that may be about anything.
 */
export type PageAsk = 'page' | 'same' | 'open'

const thisPage = anyOf(
  `this page, that page, the page, this site, that site, the site, this website, that website, the website, this web page, the web page, this article, that article,
  the article, this post, this shop, the open page, the open tab, on screen, on the screen, in the browser, page say, page about,
  diese seite, dieser seite, dieser website, die seite, der seite, diese website, die website, diese webseite, die webseite, der webseite, der website, diesen artikel, diesem artikel, dieser artikel,
  der artikel, den artikel, dem artikel, im browser, auf dem bildschirm,
  esta pagina, esa pagina, la pagina, esta web, la web, este sitio, el sitio, este articulo, el articulo, en el navegador, en la pantalla,
  cette page, la page, ce site, le site, cet article, l'article, dans le navigateur, a l'ecran, questa pagina, la pagina, questo sito, il sito, questo articolo, l'articolo,
  essa pagina, a pagina, este site, esse site, o site, este artigo, o artigo, deze pagina, de pagina`,
)
const thisPageElsewhere =
  /(?:这|這|该|此)(?:个|個|一)?(?:页|頁|网页|網頁|页面|頁面|网站|網站|文章)|(?:网页|页面|文章)(?:上|里|中|说|讲)|(?:この|その)(?:ページ|記事|サイト)|이 (?:페이지|기사|사이트)|(?:эта|этой|эту) (?:страниц|стать)/

/**
 * A question word from the long list counts only at the very start, and (?![a-z]) keeps "was" from
 * fitting "wash". The Chinese words at the end of the pattern may stand anywhere in the message.
 */
const asking =
  /[?？؟]\s*$|^(?:what|which|who|whose|how|why|where|when|is|are|does|do|did|has|have|can|tell me|summari[sz]e|summary|sum up|sum it up|tl;?dr|explain|translate|list|name|find|read|compare|give me|show me|was|welche[rsnm]?|wer|wie|warum|wieso|wo|wann|ist|sind|hat|haben|gibt|steht|kostet|sag|fass|erklare?|ubersetze?|lies|nenne?|zeig|worum|que|cual|cuales|como|quien|donde|cuando|cuanto|cuanta|cuantos|por que|hay|dime|resume|resumen|resumelo|resumela|explica|traduce|lee|de que|quoi|quel|quelle|quels|quelles|comment|qui|ou|quand|combien|pourquoi|dis-moi|explique|traduis|lis|de quoi|cosa|che|quale|quanto|riassumi|traduci|leggi|o que|qual|resuma|traduza|leia)(?![a-z])|^(?:总结|總結|概括|翻译|翻譯|解释|要約|翻訳)|[吗嗎呢]$|什么|多少|哪|谁|怎么/
/** The order is about something that was there before it. */
const alone =
  /^(?:summari[sz]e|summary|sum up|sum it up|sum (?:it|this|that) up|tl;?dr|(?:summari[sz]e|explain|translate|read|compare) (?:it|this|that|them)(?: .{0,60})?|what (?:does|did) it say(?: .{0,80})?|what(?:'s| is) (?:it|this|that)(?: about)?|fass(?:e)? (?:es|das|sie|ihn)?(?: .{0,40})?zusammen(?: .{0,40})?|zusammenfassung|worum geht(?:'s| es)(?: .{0,20})?|(?:ubersetze?|erklare?|lies) (?:es|das|sie|ihn)(?: .{0,60})?|was steht (?:da|dort|hier|drin)(?: .{0,60})?|resumelo|resumela|resume|resumen|resume (?:lo|la|esto|eso)|traducelo|traducela|leelo|leela|de que (?:trata|va)|que dice|resume-le|resume-la|traduis-le|traduis-la|riassumila|riassumilo|resuma|总结|总结一下|概括一下|翻译一下|要約して)$/
/** What pages are asked for, where nothing else is named. */
const partsOfPage = anyOf(
  `both, first, second, third, last, cheapest, newest, headline, headlines, top story, title, author, price, prices, opening hours, shipping, delivery,
  beide, erste, ersten, erstes, zweite, zweiten, zweites, dritte, dritten, drittes, letzte, gunstigste, schlagzeilen, schlagzeile, preis, preise,
  offnungszeiten, versand, lieferung, autor, uberschrift, eintritt,
  primero, primera, segundo, segunda, tercero, tercera, ultimo, ultima, ambos, titulares, titular, precio, precios, horario, envio,
  premier, premiere, deuxieme, troisieme, dernier, titres, prix, horaires, livraison, secondo, terzo, prezzo, prezzi, orari, preco, precos`,
)
const partsElsewhere = /第[一二三四五六七八九十]|价格|标题|値段|가격/
/** With more words a question names what it is about. */
const mostWords = 7

const pointers = anyOf(
  `it, its, it's, they, them, their, those, these, there, here, es, davon, daraus, dazu, dort, hier, drin, eso, esto, ahi, alli, aqui,
  ca, cela, la-bas, ici, questo, quello, isso, isto`,
)
const pointersElsewhere = /[它这那]|それ|これ|그것|이것|там/

/** "How deep is it?" is about something that is there already. */
export function pointsBack(text: string): boolean {
  const said = bare(text)
  // "das", "sie", "that" and "this" count only at the end, as in "how deep is that". Further in
  // front they may just belong to a noun, as in "that lake".
  return pointers.test(said) || /(?<!\w)(?:das|sie|that|this)$/.test(said) || pointersElsewhere.test(said)
}

/**
 * Applies only after the first two tests: a text of 600 signs that names "this page" still gives
 * 'page', while a question of that length that names nothing gives null.
 */
const longestQuestion = 200
const longest = 1000

/** Null for whatever asks nothing. */
export function openPageAsk(text: string): PageAsk | null {
  const whole = textOf(text).trim()
  if (!whole || whole.length > longest) return null
  const said = bare(whole)
  const plain = folded(whole)
  // Has to come before alone: "summarize this page" fits that pattern too, through "summarize
  // this" and the words allowed after it, and would come out as 'same'.
  if (thisPage.test(plain) || thisPageElsewhere.test(plain)) return 'page'
  if (alone.test(said)) return 'same'
  // bare has already cut "?" and "？" off the end, so the mark is looked for in the whole message.
  const asks = asking.test(said) || /[?？؟]\s*$/.test(whole)
  if (!asks || whole.length > longestQuestion) return null
  const namesPart = partsOfPage.test(said) || partsElsewhere.test(said)
  // "und was kostet das zweite?" is "was kostet das zweite" by now: four words with "zweite" among
  // them, so 'same'. From eight words on it would be 'open'. Chinese written without blanks counts
  // as one word.
  return namesPart && said.split(' ').length <= mostWords ? 'same' : 'open'
}
