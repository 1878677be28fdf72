import { classifyUrlIntent, extractUrls, isBareUrlTurn } from '#rules/pages/urls'
import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'

/** What people say of a page that they want to know something of. */
const asking = anyOf(
  `read, fetch, translate, explain, übersetze, übersetz, erkläre, traduce, explica, traduis, explique, about, article, page, post, blog, website, source, summary, summarise, summarize, sum up, tldr, tl;dr, key points,
  lies, lesen, steht, geht es, worum, artikel, seite, beitrag, fasse, fass, zusammenfassung, zusammen,
  lee, dice, trata, artículo, página, resume, resumen, lis, lire, parle, résume, résumé, leggi, articolo, riassumi, riassunto,
  compare, comparison, difference, vergleich, vergleiche, unterschied, unterschiede, compara, diferencia, diferencias, différence,
  leia, artigo, resuma, resumo, lees, samenvatting, vat samen, przeczytaj, streść, artykuł, oku, özetle, makale`,
  'i',
)
/** Written without blanks, or with letters that have no edge in patterns. */
const askingElsewhere =
  /总结|總結|概括|翻译|翻譯|比较|比較|摘要|文章|网页|網頁|说什么|說什麼|讲什么|講什麼|読んで|要約|記事|ページ|읽어|요약|기사|прочита|стать|страниц|кратко|لخص|مقال|सारांश|लेख/i

/** Something else is to be done with the address, or it only stands in what is to be written. */
const work = anyOf(
  `open, go to, launch, log in, login, sign in, click, book, buy, order, fill in, download, install, build, make, create, write,
  draft, add, save, remember, remind, watch, monitor, send, share, up, down, online, reachable, status, clone, deploy, fix,
  öffne, öffnen, gehe, buche, kaufe, bestelle, lade, erstelle, baue, schreibe, schreib, merke, merk, erinnere, sende, schicke,
  erreichbar, abre, abrir, compra, descarga, crea, escribe, guarda, envía, ouvre, ouvrir, achète, télécharge, crée, écris,
  envoie, apri, scarica, scrivi, invia, abra, baixe, crie, escreva, envie, open, koop, schrijf`,
  'i',
)
const workElsewhere = /打开|打開|下载|下載|购买|購買|写一|寫一|開いて|ダウンロード|열어|открой|скачай|купи|напиши|افتح/i

/** Whoever wants it read first may want something written of it. */
const readsFirst =
  /^(?:please |bitte |por favor,? )?(?:read|summari[sz]e|lies|fass|lee|resume|lis|résume)(?!\p{L})|^[请請]?(?:阅读|閱讀|读|讀|看)/iu
const writing = anyOf('write, draft, create, make, post, schreibe, schreib, erstelle, escribe, crea, écris', 'gi')

const longest = 300
const mostAddresses = 8

/**
 * The page that a message asks about, where its words leave no doubt: "What does this article say? https://…" needs no
 * model to be understood. Null for whatever may want something else.
 */
export function pageToRead(text: string): string | null {
  const message = textOf(text).trim()
  const urls = extractUrls(message)
  const [first] = urls
  if (!first) return bareAddress(message)
  if (urls.length > mostAddresses) return null
  // What ends the sentence, such as a question mark, is no part of the address.
  const said = urls.reduce((rest, url) => rest.replaceAll(url, ' '), message).trim()
  const deeds = readsFirst.test(said) ? said.replace(writing, ' ') : said
  if (said.length > longest || work.test(deeds) || workElsewhere.test(said)) return null
  if (['vault', 'login-problem'].includes(classifyUrlIntent(message, urls))) return null
  const asks = /[?？؟]/.test(said) || asking.test(said) || askingElsewhere.test(said)
  return asks || isBareUrlTurn(message) ? first : null
}

/** An address as people write it, without its beginning. */
const address =
  /(?!github\.com\/)((?:[a-z\d-]{1,63}\.){1,4}(?:com|org|net|edu|gov|info|eu|at|de|ch|uk|fr|es|it|nl|pl|pt|be|dk|se|no|fi|cz|ie|us|ca|mx|br|ar|cl|au|nz|in|cn|jp|kr|io|dev|ai|co|tv|news)(?![\w.-])(?:\/[^\s?？]*)?)/i
const says = new RegExp(
  `^(?:what does|what do|what's on|what is on|read|read me|summari[sz]e|sum up|was steht (?:auf|bei|in)|was sagt|was schreibt|lies|fasse?|qué dice|qué hay en|lee|resume|que dit|lis|résume|总结一下?|看看)\\s*(?:the (?:page|site|article) |die seite |la página )?${address.source}`,
  'i',
)
const alone = new RegExp(`^${address.source}$`, 'i')

/** The first site that a text names so. */
export function siteNamed(text: string): string | null {
  const found = new RegExp(`(?<![\\w@./-])${address.source}`, 'i').exec(text)?.[1]
  return found ? `https://${found}` : null
}

/** People leave out "https://". A name alone may be asked about as well: "What is booking.com?" */
function bareAddress(message: string): string | null {
  if (message.length > longest) return null
  const said = message.replace(/^[¿¡\s]+/, '')
  const found = says.exec(said)?.[1] ?? (said.includes('/') ? alone.exec(said)?.[1] : undefined)
  return found ? `https://${found}` : null
}
