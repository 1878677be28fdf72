import { bare } from '#rules/asks/order-words'
import { listed } from '#rules/phrases'

/** Words are compared without accents. `parts` are what a page is made of, `elsewhere` what is changed in other places. */
const any = (words: string) => `(?:${listed(words).join('|')})`
const word = (words: string) => `(?<![\\p{L}\\d])${any(words)}(?![\\p{L}\\d])`

const parts = new RegExp(
  `${word(
    `headers?, footers?, buttons?, titles?, colou?rs?, backgrounds?, layout, menus?, fonts?, side ?bars?, nav ?bars?, logo, headings?,
    dark ?mode, light mode, check ?box(?:es)?, input(?: field)?s?, search (?:box|field|bar), web ?page, page, web ?site, app, borders?, icons?,
    hintergrund(?:farbe)?, farben?, schrift(?:art|farbe|grosse)?, knopf, knopfe, buttons?, schaltflachen?, titel, uberschrift(?:en)?, kopfzeile,
    fusszeile, layout, seitenleiste, dunkelmodus, suchfeld, eingabefeld(?:er)?, webseite, seite, rahmen, symbole?,
    fondo, color(?:es)?, boton(?:es)?, titulos?, encabezado, pie de pagina, fuente, letras?, tipografia, modo oscuro, pagina, bordes?, iconos?,
    arriere-plan, fond, couleurs?, boutons?, titres?, en-tete, pied de page, police, mode sombre, sfondo, colori?, pulsant[ei], bottoni?, titolo,
    fundo, cor(?:es)?, bot(?:ao|oes), rodape, cabecalho, modo escuro`,
  )}|背景|颜色|顏色|按钮|按鈕|标题|標題|字体|字體|字号|页脚|页眉|菜单|导航|布局|图标|页面|頁面|网页|網頁|网站|應用|应用|(?:深色|暗色|夜间|黑暗)模式|搜索框|输入框|边框|ボタン|タイトル|文字|ページ|배경|버튼|제목|글꼴|페이지`,
  'u',
)
const elsewhere = new RegExp(
  `${word(
    `chats?, conversation, settings, vexora, wallpaper, photos?, pictures?, e-?mails?, letters?, essay, poem, story, article, cv, resume, slides?,
    presentation, documents?, calendar, appointment, meeting, reminders?, alarm, timer, notes?, password, room, walls?, hair, shopping list,
    my (?:list|lists|tasks?|goals?), unterhaltung, einstellungen, fotos?, bild(?:er)?, brief, aufsatz, gedicht, geschichte, lebenslauf, kalender, termine?, erinnerung(?:en)?,
    notiz(?:en)?, passwort, zimmer, wand, haare?, einkaufsliste, conversacion, ajustes, carta, correo, poema, cuento, calendario, cita, recordatorio,
    contrasena, lista de la compra, lettre, poeme, calendrier, rendez-vous, rappel, lettera, promemoria`,
  )}|聊天|对话|设置|照片|图片|邮件|邮箱|日历|提醒|密码|作文|文章|购物清单`,
  'u',
)

/** An order to change what is there. "Make me a logo" wants something else. */
const orders = patterns(
  `^(?:add|fix|change|update|modify|remove|delete|improve|rewrite|extend|rename|adjust|correct|replace|move|hide|center|centre|align|enlarge|make(?! (?:me|us|an?|some|up) )) `,
  `^(?:mache?|ander[en]?|fuge?|entferne?|losche?|verschiebe?|verstecke?|ersetze?|korrigiere?|repariere?|verbessere?|vergrossere?|verkleinere?|baue?(?= .* ein$))(?! (?:mir|uns) ) `,
  `^(?:haz(?!me)|cambi(?:a|ar)|anad(?:e|ir)|agreg(?:a|ar)|quit(?:a|ar)|elimin(?:a|ar)|borr(?:a|ar)|muev[ea]|corrig[ea]|arregl(?:a|ar)|mejor(?:a|ar)|ocult(?:a|ar)) `,
  `^(?:change[rz]?|ajoute[rz]?|enleve[rz]?|supprime[rz]?|rends|deplace[rz]?|corrige[rz]?|remplace[rz]?) `,
  `^(?:aggiungi|togli|rimuovi|rendi|sposta|correggi|sostituisci|mude|mudar|adicione|adiciona|remova|troque|mova|corrija|substitua) `,
  '^(?:把|将|將)[^，。？?]{1,30}(?:改成|改为|改為|换成|換成|变成|變成|设为|设成|调成|调大|调小|放大|缩小|去掉|删掉|删除|移到)',
  '^(?:加上|添加|增加|新增|修改|修复|删除|去掉|移除|更换)',
)

/** These are said of anything, so a part of the page has to be named. */
const wishes = patterns(
  `^(?:set|put|turn|switch|use|swap|translate|increase|decrease|give (?:it|the)) `,
  `^(?:i want|i'd like|i need|there should be|it should have|it needs) (?:the|an?|more|another|bigger|smaller) `,
  `^(?:the|all|its|every) [^.!?]{1,50} (?:should|must|needs to|has to) `,
  `^(?:setze?|stelle?|tausche?|verwende?|benutze?|nimm|gib|farbe?|ubersetze?)(?! (?:mir|uns) ) `,
  `^(?:der|die|das|alle) [^.!?]{1,50} (?:soll|sollen|sollte|sollten|muss|mussen) `,
  ` (?:machen|andern|entfernen|hinzufugen|einfugen|einbauen|loschen|verschieben|ersetzen|vergrossern|verkleinern|austauschen)$`,
  `^(?:pon(?:le|lo|la)?|poner|hacer|mover|usa|usar|corregir|reemplaza|traduce) `,
  `^(?:el|la|los|las) [^.!?]{1,50} (?:debe|deben|deberia|deberian|tiene que|tienen que) `,
  `^(?:mets|mettre|rendre|utilise[rz]?|metti|mettere|cambiare|aggiungere|coloque|coloca|tire|deixe|muda) `,
  '^(?:给|給)?[^，。？?]{1,30}(?:改成|改为|改為|换成|換成|变成|變成|设为|设成|调成|调大|调小|移到)',
  '^加',
  '(?:にして|変えて|変更して|追加して|削除して|消して|直して)(?:ください|くれ.*)?$',
  '(?:바꿔|변경해|추가해|삭제해|고쳐)(?: ?(?:줘|주세요))?$',
)

function patterns(...sources: string[]): RegExp[] {
  return sources.map((source) => new RegExp(source, 'u'))
}

/** These say nothing of what is to change, or mean the user's own things. */
const vague =
  /^(?:\S+ (?:it|that|this|these|them|das|es|sie|eso|esto|ca|cela|up|everything|alles|todo)|make (?:it|that) (?:so|happen|up)|\S+ (?:me|my|mich|mein\w*|mi|mis|mon|ma|mes|\d) ?.*|change (?:the )?(?:subject|topic)|mach (?:weiter|schluss|mal|schon).*)$/

const longest = 400

/**
 * The words order a change of an app that is there. What isn't a part of a page is only taken for one where the app has
 * just been handed over.
 */
export function changeAsk(text: string, isAtHand: boolean = false): boolean {
  const message = text.trim()
  if (!message || message.length > longest) return false
  // "Make it blue or green?" asks for advice.
  if (
    /[?？]$/.test(message) &&
    /(?<!\p{L})(?:or|oder|o|ou|should|soll|sollte)(?!\p{L})|还是/u.test(message.toLowerCase())
  )
    return false
  const said = bare(message, true)
  if (elsewhere.test(said)) return false
  const isOrder = orders.some((order) => order.test(said))
  if (parts.test(said)) return isOrder || wishes.some((wish) => wish.test(said))
  return isAtHand && isOrder && !vague.test(said)
}
