/*
 * Turns a short message into one deed for the open page, or into null. pageOrder makes the text
 * plain with bare, looks it up among the fixed orders, and then tries a search, writing into a
 * field and pressing something, in that order; a helper that finds nothing returns null and hands
 * on to the next. The lists and patterns are matched against folded text, so they are written
 * without accents, while the words to search, write or press are fetched back from the message by
 * asWritten.
 */
import { asWritten, bare, isOf } from '#rules/asks/order-words'
import { listed } from '#rules/phrases'
import { textOf } from '#rules/text'

/**
 * What a message wants of the browser beside the chat, where its words leave no doubt. It is the whole message that says
 * so: "open the window" and "the back of the page" are none of its business.
 */

/** What can be done in a page that is open. */
export type PageOrder =
  | { does: Plain }
  /** 1 is the first, -1 the last. */
  | { does: 'press'; place: number }
  | { does: 'press'; name: string }
  | { does: 'search'; words: string }
  | { does: 'write'; words: string; field: string }

/**
 * These names are the keys of plainOrders, and its Record type refuses to compile when one of them
 * has no list.
 */
type Plain =
  'back' | 'forward' | 'reload' | 'close' | 'hide' | 'show' | 'switch' | 'next' | 'down' | 'up' | 'top' | 'end'

/** They stand in an order and change nothing about it. */
const isSoft = isOf(
  `a, an, bit, little, further, more, some, the, page, pages, it, this, that, them, just, quickly, here, there, again, all, way, to, one, please,
  mal, etwas, weiter, ein, eine, einen, stuck, bisschen, noch, die, der, das, den, dem, diese, dieses, diesen, es, sie, ihn, seite, wieder, bitte, hier,
  un, una, poco, mas, la, lo, el, al, esta, este, pagina, peu, plus, le, cette, l', po', di, su, o`,
)

/**
 * An entry has to equal the whole message, or the whole message without its soft words; it is not
 * searched for inside a longer one. "Scroll down to the bottom" loses "to" and "the" and is found
 * as "scroll down bottom" under end, not under down. A new entry therefore needs its folded form,
 * and usually the form without soft words.
 */
const plainOrders: Record<Plain, (word: string) => boolean> = {
  back: isOf(`back, go back, previous, go previous, go back previous, zuruck, geh zuruck, gehe zuruck, vorige, vorherige, vuelve, vuelve atras, atras, ve atras, volver, volver atras,
    regresa, retour, reviens, reviens en arriere, retourne, retourne en arriere, precedente, indietro, torna indietro, vai indietro, volta, volte, voltar,
    返回, 后退, 上一页, 回去, 退回去, 戻る, 戻って, 뒤로, назад`),
  forward: isOf(
    'forward, go forward, forwards, vorwarts, geh vorwarts, gehe vorwarts, adelante, ve adelante, avanza, avance, avanti, vai avanti, 前进, вперед',
  ),
  reload:
    isOf(`reload, refresh, reload site, refresh site, lade neu, lad neu, neu laden, aktualisiere, aktualisieren, recarga, recargala, recargar, actualiza, actualizala,
    actualizar, recharge, actualise, ricarica, recarrega, recarregue, 刷新, 刷新页面, 重新加载, 更新して, 새로고침, обнови`),
  close:
    isOf(`close, close browser, close tab, close site, close website, close window, close live browser, shut, shut browser, schliess, schliesse, schliessen, schliess browser, schliesse browser,
    browser schliessen, schliess tab, schliesse tab, schliess website, schliesse website, schliess fenster, schliesse fenster, mach zu, mache zu, zumachen, mach browser zu, mach tab zu,
    cierra, cierrala, cierralo, cerrar, cierra navegador, cierra pestana, cierra web, ferme, ferme-la, ferme-le, ferme navigateur, ferme onglet, chiudi, chiudila, chiudilo,
    chiudi browser, chiudi scheda, fecha, feche, fechar, fecha navegador, 关闭, 关掉, 关掉它, 关闭页面, 关闭网页, 关闭浏览器, 关闭标签页, 关闭窗口, 关掉页面, 关掉网页, 关掉浏览器, 关了网页, 关了页面, 关了浏览器, 关网页, 關閉, 關閉網頁, 閉じて, 닫아, 닫아줘, закрой`),
  hide: isOf(`hide, hide browser, hide site, minimize, minimise, minimize browser, minimise browser, minimize window, minimise window, verstecke, verstecke browser, blende aus,
    blende browser aus, ausblenden, minimiere, minimiere browser, oculta, ocultala, oculta navegador, minimiza, cache, nascondi, esconde, 隐藏`),
  show: isOf(`show browser, show me browser, open browser, open up browser, launch browser, start browser, use browser, browser, take over browser, control browser, let me control browser, let me use browser, starte browser, starte den browser, show me site, offne browser, browser offnen, zeig browser, zeig mir browser, zeige browser, mach browser auf,
    abre navegador, muestra navegador, muestrame navegador, ouvre navigateur, apri browser, abre navegador, 打开浏览器, 打開瀏覽器, ブラウザを開いて`),
  switch:
    isOf(`switch tab, switch tabs, other tab, go other tab, switch other tab, next tab, previous tab, show other tab, show me other tab, change tab, anderer tab, andere tab, anderen tab, wechsle tab,
    tab wechseln, zeig anderen tab, zeig mir anderen tab, wechsle zum anderen tab, geh zum anderen tab, zum anderen tab, cambia de pestana, otra pestana, cambia a otra pestana, ve a otra pestana,
    change onglet, change d'onglet, autre onglet, altra scheda, cambia scheda, 切换标签, 另一个标签`),
  next: isOf(
    'next, go next, show next, show me next, nachste, zeig nachste, zeig mir nachste, zur nachsten, geh zur nachsten, siguiente, ve a siguiente, suivante, prossima, successiva, proxima, 下一页, 次のページ, 다음 페이지',
  ),
  down: isOf(`down, scroll, scroll down, scroll on, keep scrolling, go down, runter, scroll runter, scrolle runter, scrolle, scrollen, scroll nach unten, runterscrollen, herunter, scrolle herunter,
    nach unten, scrolle nach unten, nach unten scrollen, geh runter, baja, bajar, abajo, hacia abajo, desplazate, desplazate hacia abajo, desplaza hacia abajo, scrollea,
    descends, descendre, vers bas, en bas, defile, defile vers bas, scorri, scorri giu, scorri in basso, giu, desce, desca, role para baixo, rola para baixo,
    往下, 向下, 往下滚, 向下滚动, 往下翻, 往下拉, 下滑, 下にスクロール, 아래로, вниз, листай вниз`),
  up: isOf(`up, scroll up, go up, hoch, rauf, scroll hoch, scrolle hoch, scroll rauf, scrolle rauf, hochscrollen, nach oben, scroll nach oben, scrolle nach oben, nach oben scrollen, geh hoch,
    sube, subir, arriba, hacia arriba, desplazate hacia arriba, desplaza hacia arriba, remonte, monte, vers haut, en haut, defile vers haut, scorri su, scorri in alto, sobe, suba, role para cima, rola para cima,
    往上, 向上, 往上滚, 向上滚动, 往上翻, 上滑, 上にスクロール, 위로, вверх`),
  top: isOf(`scroll top, go top, top, back top, go back top, scroll back up top, ganz nach oben, ganz hoch, ganz oben, an anfang, zum anfang, zuruck zum anfang, geh zum anfang, arriba del todo, principio, ve principio,
    hasta arriba, tout en haut, in cima, 回到顶部, 到顶部, 最上面`),
  end: isOf(`scroll bottom, scroll end, go bottom, go end, bottom, down bottom, scroll down bottom, ganz nach unten, ganz runter, ganz unten, ans ende, zum ende, geh zum ende, scrolle ans ende, abajo del todo,
    final, ve final, hasta abajo, hasta final, tout en bas, in fondo, 到底部, 拉到底, 最下面`),
}

/**
 * The row gives the place: row 0 becomes 1, row 1 becomes 2. Rows are split at blanks, so an entry
 * cannot contain one.
 */
const ordinals = new Map(
  [
    'first 1st erste erster erstes ersten primer primero primera premier premiere primo prima primeiro primeira 第一个 第一条 第一篇 最初の',
    'second 2nd zweite zweiter zweites zweiten segundo segunda deuxieme seconde secondo seconda 第二个 第二条 第二篇 2番目の',
    'third 3rd dritte dritter drittes dritten tercer tercero tercera troisieme terzo terza terceiro terceira 第三个 第三条 第三篇',
    'fourth 4th vierte vierter viertes vierten cuarto cuarta quatrieme quarto quarta 第四个 第四条 第四篇',
    'fifth 5th funfte funfter funftes funften quinto quinta cinquieme 第五个 第五条 第五篇',
    'sixth 6th sechste sechster sechstes sechsten sexto sexta sixieme 第六个',
  ].flatMap((row, place) => row.split(' ').map((word): [string, number] => [word, place + 1])),
)
// Kept out of the rows because its value is not a row's position but -1, counted from the end.
for (const word of 'last letzte letzter letztes letzten ultimo ultima dernier derniere 最后一个 最后一条'.split(' '))
  ordinals.set(word, -1)

const isThing = isOf(
  `result, results, search, link, links, article, hit, headline, story, item, entry, video, product, option, post, picture, number, no, nr, nr., suchergebnis, ergebnis, treffer, artikel, eintrag,
  meldung, schlagzeile, nachricht, produkt, beitrag, bild, nummer, resultado, enlace, articulo, noticia, titular, entrada, producto, opcion, numero, resultat, lien, article, titre, produit,
  risultato, notizia, articolo, prodotto, artigo, produto, 结果, 链接, 文章, 新闻`,
)
/**
 * The first alternative that fits wins, so "click on" stands before "click"; the other way round,
 * "on" would be left over as part of what is to be pressed. (?![a-z]) keeps "opening hours" from
 * being read as "open". The Chinese verbs need no such edge, as the next word may follow at once.
 */
const pressVerbs =
  /^(?:open up|open|click on|click|press on|press|tap on|tap|choose|pick|take|take me to|go to|go on|show me|show|view|offne|klicke? (?:mal |bitte )?auf|klicke?|tippe? auf|drucke? auf|drucke?|nimm|wahle|zeige? mir|zeige?|geh auf|geh zu|mach|abre|abreme|haz clic en|haz click en|clic en|pulsa en|pulsa|toca|elige|ve a|muestrame|ouvre|clique sur|appuie sur|choisis|va sur|montre-moi|apri|clicca su|clicca|scegli|mostrami|clique em|clica em|clique no|abra|toque em|открой|нажми на|нажми)(?![a-z])\s*|^(?:打开|打開|点击|點擊|点开|看看)\s*/
/**
 * Only these verbs may press something by its name. "Open the window" has a verb from the list
 * above but none of these, so it gives null instead of a press on "window".
 */
const soundsLikePress =
  /^(?:click|press|tap|klick|tipp|druck|haz cli|clic|pulsa|toca|clique|appuie|clicca|clica|点击|點擊|点开|нажми)/
/**
 * German puts part of the verb last: "klick den ersten Link an" has to lose its "an" before the
 * remaining words are counted.
 */
const germanEnd = /\s+(?:auf|an|offnen|anklicken|aufmachen|aufrufen|zeigen|anzeigen)$/

/** What a message that speaks of nothing else wants done in the open page. */
export function pageOrder(text: string, isThere: boolean = false): PageOrder | null {
  if (!textOf(text).trim() || text.length > 200) return null
  const said = inOrder(bare(text))
  // "scroll down a bit more" comes down to "scroll down" here.
  const core = said
    .split(' ')
    .filter((word) => !isSoft(word))
    .join(' ')
  // Both forms are needed. "Cambia a otra pestaña" is listed with its "a", which core has lost,
  // while "scroll down a bit more" is found only through core. If two lists held the same entry,
  // the key that stands first in plainOrders would win.
  const plain = (Object.keys(plainOrders) as Plain[]).find((does) => plainOrders[does](said) || plainOrders[does](core))
  if (plain) return { does: plain }
  return searchIn(text, said, isThere) ?? writeIn(text) ?? pressIn(text, said)
}

/** "把这个网页关掉" is "关掉网页". */
function inOrder(said: string): string {
  // "把当前页面刷新一下" loses "当前" and "一下", and the next step turns "把页面刷新" into "刷新页面", which the reload
  // list holds.
  const plain = said.replace(/这个|那个|当前|一下/g, '')
  return plain.replace(/^把(网页|页面|浏览器|标签页|窗口)(关闭|关掉|关了|刷新|隐藏)$/, '$2$1')
}

function pressIn(text: string, said: string): PageOrder | null {
  // An empty verb is no failure: "first result" can still be pressed by its place.
  const verb = pressVerbs.exec(said)?.[0] ?? ''
  const what = said.slice(verb.length).replace(germanEnd, '')
  // Chinese has no blank between ordinal and noun, so "第一个结果" is parted into "第一个" and "结果" before
  // the split.
  const words = what
    .replace(/^(第.[个條条篇]|最后一[个条])/, '$1 ')
    .split(/[\s#]+/)
    .filter(
      (word) =>
        word && !isSoft(word) && !listed('on, in, auf, von, de, en, del, list, liste, lista, 的').includes(word),
    )
  const places = words.filter((word) => !isThing(word))
  // Exactly one word may be left beside the things, or no place is taken. 0 stands for "no place":
  // a word that is no number gives NaN, which || turns into 0, and a written "0" ends there as
  // well. Digits count up to 99.
  const place =
    places.length === 1 ? (ordinals.get(places[0]!) ?? (Number(/^(\d{1,2})[.ºª]?$/.exec(places[0]!)?.[1]) || 0)) : 0
  const namesThing = words.some(isThing)
  // A bare digit needs a thing beside it: "open number 3" presses the third, "open 3" gives null.
  // An ordinal needs a verb or a thing, so "open the second" is enough.
  if (place && (verb || namesThing) && (namesThing || ordinals.has(places[0]!))) return { does: 'press', place }
  if (!soundsLikePress.test(verb) || !what) return null
  // said may have lost a closing "now", so the name is taken from a bare that keeps it: "Buy now"
  // stays whole. The verb's length was measured on said, so both texts have to begin with the same
  // verb for this cut to be right.
  const whole = bare(text, true).slice(verb.length).replace(germanEnd, '')
  // For 'Click on the "Sign up" button' this starts from 'the "Sign up" button' and takes off
  // "the", then "button", then the quotes, leaving "Sign up". The quotes go last because the other
  // words stand outside them.
  const name = asWritten(text, whole)
    .replace(/^(?:on |the |den |die |das |el |la |le |il |lo |o )+/i, '')
    .replace(/ (?:button|link|tab|knopf|schaltfläche|botón|enlace|bouton|lien|pulsante|botão)$/i, '')
    .replace(/^(?:button|link|knopf|botón|enlace|bouton|lien) /i, '')
    .replace(/^["'“„«]+|["'”“»]+$/g, '')
  return name && name.length <= 80 ? { does: 'press', name } : null
}

/**
 * Pieces of patterns, not patterns of their own: each use has to wrap them in a group, or the "|"
 * would split the whole expression.
 */
const there = {
  en: 'there|here|on it|on (?:the|this|that) (?:page|site|website)|(?:the|this|that) (?:page|site|website)',
  de: 'dort|da|hier|darauf|auf (?:der|dieser) (?:seite|website|webseite)',
  es: 'ahi|alli|aqui|en (?:la|esta|esa) (?:pagina|web)|en (?:el|este|ese) sitio',
  fr: 'la-bas|la|ici|sur (?:ce|le) site|sur (?:cette|la) page',
  it: 'li|la|qui|nel sito|sul sito|nella pagina',
  pt: 'ali|la|aqui|no site|na pagina',
}
/** Where it is plain that the page is meant, "there" need not be said. */
const searches: { marked: RegExp[]; open: RegExp[] } = {
  marked: [
    new RegExp(`^(?:search|look|find)(?: (?:${there.en})) for (.+)$`),
    new RegExp(`^(?:search|look|find) for (.+?) (?:${there.en})$`),
    new RegExp(`^(?:search|find) (?!for )(.+?) (?:${there.en})$`),
    new RegExp(`^suche? (?:${there.de})(?: mal| bitte)?(?: nach)? (.+)$`),
    new RegExp(`^suche?(?: mal| bitte)? (?:nach )?(.+?) (?:${there.de})$`),
    new RegExp(`^busca(?:me)? (?:${there.es}) (.+)$`),
    new RegExp(`^busca(?:me)? (.+?) (?:${there.es})$`),
    new RegExp(`^cherche (?:${there.fr}) (.+)$`),
    new RegExp(`^cherche (.+?) (?:${there.fr})$`),
    new RegExp(`^cerca (?:${there.it}) (.+)$`),
    new RegExp(`^cerca (.+?) (?:${there.it})$`),
    new RegExp(`^(?:procura|procure|busca|pesquisa|pesquise) (?:${there.pt})(?: por)? (.+)$`),
    /^在(?:那里|那儿|这里|这儿|页面上|网站上|上面)(?:搜索|搜|查找|找)一?下?\s*(.+)$/,
    /^そこで(.+?)を(?:検索|探)して$/,
  ],
  open: [
    /^(?:search|look|find)(?: there| here)?(?: for)? (?!out )(.+)$/,
    /^suche?(?: dort| da| hier)?(?: mal| bitte)?(?: nach)? (.+)$/,
    /^(?:busca|buscame|cherche|cerca|procura|pesquisa) (.+)$/,
    /^(?:搜索|搜|查找)一?下?\s*(.+)$/,
  ],
}

/**
 * The pattern that ends in "field" or "box" goes before the looser one: "type Ann into the name
 * field" gives the field "name", where the second pattern would give "name field". "write" and
 * "put" appear only in the stricter one, so "write a poem in German" is no order to fill in a
 * field.
 */
const writing = [
  /^(?:type|enter|write|put|fill in) (.+?) (?:into|in|as) (?:the )?(.+?) (?:field|box)$/,
  /^(?:type|enter) (.+?) into (?:the )?(.+)$/,
  /^(?:gib|schreibe?|trage?|tippe?) (.+?) (?:ins?|bei|unter|als) (?:das |die |den )?(.+?)(?:[ -]?feld)(?: ein)?$/,
  /^(?:gib|trage?) (.+?) (?:ins?|bei|unter|als) (?:das |die |den )?(.+?) ein$/,
  /^(?:escribe|pon|introduce) (.+?) en (?:el |la )?(?:campo|casilla) (?:de )?(.+)$/,
]

function writeIn(text: string): PageOrder | null {
  const said = bare(text, true)
  for (const pattern of writing) {
    const [, words, field] = pattern.exec(said) ?? []
    // Only the words to be written get their capitals and accents back. The field stays folded, so
    // it cannot be matched letter for letter with a label as the page shows it.
    if (words && field)
      return { does: 'write', words: withoutQuotes(asWritten(text, words)), field: withoutQuotes(field) }
  }
  return null
}

const withoutQuotes = (text: string) => text.replace(/^["'“„«]+|["'”“»]+$/g, '')

function searchIn(text: string, said: string, isThere: boolean): PageOrder | null {
  // The marked patterns go first even when the open ones are allowed: "search for lakes on this
  // page" gives "lakes", where an open pattern would take "lakes on this page". Without isThere,
  // "find a cheap flight" matches nothing here.
  for (const pattern of isThere ? [...searches.marked, ...searches.open] : searches.marked) {
    const words = pattern.exec(said)?.[1]
    if (words) return { does: 'search', words: asWritten(text, words).replace(/^["'“„«]+|["'”“»]+$/g, '') }
  }
  return null
}
