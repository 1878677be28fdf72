/*
 * Sorts the instruction of a task by matching it against word lists in many languages; nothing is
 * stored between calls. The lists are written in lower case without accents, so a text goes
 * through folded or bare before it meets them, except for the Chinese patterns of wantsDeed.
 * Addresses are mostly cut out first, so that a site called chat.example is not taken for a wish
 * to chat. opensOnly is the common ground of lvTaskNeedsResult10 and asksSomething, while the
 * other checks stand alone and may overlap.
 */
import { bare, folded } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'

/** What the words of a task ask for: only to open a site, an answer, or that something is done there. */

const address = /https?:\/\/\S+|(?<![\w.-])(?:[a-z\d-]+\.)+[a-z]{2,}(?:[/:]\S*)?/g

/**
 * Most languages put the verb first, so it is tied to the start; Japanese puts it last, so that
 * part is tied to the end. The lookahead bars only Latin letters: “opening” is no match, yet a
 * Chinese name may follow its verb without a space.
 */
const opening =
  /^(?:open(?: up)?|go(?: back)? to|visit|navigate to|load|bring up|pull up|take me to|offne|rufe?|gehe? (?:auf|zu|zur|zum)|besuche?|abre|abrir|ve al?|ir al?|visita|ouvre|va sur|visite|apri|vai (?:a|su)|abra|otworz|открой|打开|打開|访问|訪問)(?![a-z])|(?:を)?(?:開いて|ひらいて)$/
/**
 * Words that say nothing about which site is meant, removed so that they don't count towards the
 * length of its name. The Chinese ones have no boundary check, as that script puts no spaces
 * between words.
 */
const small =
  /(?<![a-z])(?:the|a|an|my|at|on|in|of|site|website|web|page|homepage|home|up|die|der|das|den|dem|meine?|seite|webseite|startseite|auf|bei|von|vom|el|la|los|las|mi|en|de|del|al|pagina|sitio|le|les|sur|il|lo|sul)(?![a-z])|网站|網站|网页|首页|的/g

/**
 * After an opening verb, one of these means that more than opening is wanted: “open the chat”
 * needs a result.
 */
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
  // The space keeps the words on both sides apart. The pattern is global and so keeps its position
  // between calls of test; comparing the text before and after the replacement avoids that.
  const rest = said.replace(address, ' ')
  const hasAddress = rest !== said
  if (!opening.test(rest.trim()) && !opening.test(said)) return hasAddress && !/[\p{L}\p{N}]/u.test(rest)
  const named = rest.trim().replace(opening, ' ').replace(small, ' ')
  // What follows a comma is something else that is to be done. "The chat site" is a place.
  if (/[,;，；、]/.test(named) || joined.test(named)) return false
  // The check for a site word has to use rest, because named has already lost it: “open the chat
  // site” leaves just “chat” in named.
  if (results.test(named) && !ofSite.test(rest.trim())) return false
  // Next to an address one further word may be its name, while a name alone may have four. “open
  // shop.example red lamps” leaves two words and so needs a result; “open the weather site” leaves
  // one and doesn't.
  return (named.match(/[\p{L}\p{N}]+/gu) ?? []).length <= (hasAddress ? 1 : 4)
}

/**
 * An empty instruction needs nothing. It has to be ruled out here, since opensOnly returns false
 * for it as well.
 */
export function lvTaskNeedsResult10(instruction: string): boolean {
  return textOf(instruction).trim() !== '' && !opensOnly(instruction)
}

const asking = anyOf(
  `ask, tell, say, chat, message, question, what, what's, find out, search, reply, who, how, when, where, which,
  wann, wo, wie hoch, wie warm, wie weit, wie lange, hoe, hoeveel, wanneer, waar, cuando, donde, quand, quando, dove,
  frag, frage, fragen, sag, sage, was ist, was sind, was kostet, was kosten, was steht, was gibt, was sagt, welche, welcher, welches, wie viel, wieviel, wie viele, such, suche,
  finde heraus, herausfinden, antworte, nachricht, pregunta, preguntale, dime, que es, que dice, cual, cuales, cuanto, cuanta, cuantos, cuantas, quien, busca, buscar, averigua, responde, mensaje,
  demande, dis-moi, quel, quelle, combien, cherche, chiedi, dimmi, quanto, quale, cerca,
  问, 問, 告诉, 告訴, 什么, 什麼, 多少, 几, 哪, 谁, 誰, 查, 搜, 回复, 回覆, 消息`,
)

/** The user wants to know something, or something is to be asked. The name of a site doesn't count. */
export function asksSomething(instruction = ''): boolean {
  // “open the chat site” contains a word of the list, and only the second condition keeps it from
  // counting as a question.
  return asking.test(folded(instruction).replace(address, ' ')) && !opensOnly(instruction)
}

const acting = anyOf(
  `create, generate, make, add, configure, set up, setup, build, deploy, publish, release, connect, install, run, execute, upload, attach, submit, send, post, buy, book, order,
  tick off, untick, mark as, move, turn on, turn off, switch on, switch off, set the, invite, follow, rate, hake, verschiebe, schalte, stelle, lade ein, mueve, marca, apaga, enciende, invita, deplace, sposta, spegni, delete, remove, rename, commit, push, merge, write, edit, update, complete, finish, solve, answer, assignment, homework, schoolwork,
  put, stop, unsubscribe, sign, vote, leg, pack, unterschreibe, unterschreib, stopp, pon, pone, mete, firma, mets, metti, firme, 放, 签名, save, change, cancel, register, subscribe, sign up, apply for, apply there, apply with, apply to, bewirb, bewerben, postulate, 申请, pay, reserve, speichere, speicher, storniere, kundige, bezahle, guarda, cambia, cancela, paga, 保存, 取消, 支付,
  erstelle, erzeuge, fuge, hinzufugen, lege, veroffentliche, installiere, lade, hochladen, sende, schicke, schick, kaufe, kauf, buche, bestelle, bestell, losche, entferne, schreibe, schreib, bearbeite,
  andere, fulle, reserviere, registriere, melde,
  crea, anade, agrega, configura, publica, instala, sube, adjunta, envia, manda, compra, reserva, pide, borra, elimina, escribe, edita, actualiza, rellena, registra,
  cree, ajoute, envoie, achete, reserve, commande, supprime, ecris, invia, prenota, ordina, scrivi, aggiungi,
  创建, 新建, 添加, 加入, 设置, 发布, 安装, 上传, 提交, 发送, 购买, 买, 预订, 订, 下单, 删除, 写, 编辑, 修改, 填写, 注册`,
)
/** "My order" is a thing, not something to do. */
const things =
  /(?<![a-z])(?:the|my|an?|this|that|latest|last|your|its|first|newest|blog|of) (?:order|post|answer|release|build|book|message|run|update|commit|homework|assignment)s?(?![a-z])/g

/** Who signs in puts no name under anything. */
const signingIn = /(?<![a-z])sign(?:ing)?[ -](?:in|on)(?![a-z])/g

/** Something has to change there, which nobody does by reading. */
export function lvTaskRequiresAction10({ instruction = '' }: { instruction?: string }): boolean {
  // The removals come before the test because the list holds bare words such as “order” and
  // “sign”. “read my latest order” loses “latest order” and no longer matches, whereas “order a
  // lamp” still does; “sign in” is dropped, “sign the contract” stays.
  return acting.test(folded(instruction).replace(address, ' ').replace(things, ' ').replace(signingIn, ' '))
}

/**
 * Each clause is judged alone because binding looks only at the start of one. A full stop splits
 * even without a space after it, so addresses have to be gone before the split.
 */
const clauses = /[,;:.，。；]\s*|\s(?:and|then|und|dann|y|luego|et|puis|poi)\s/
/** Said with the thing that is meant: "book recommendations" and "send me the price" are no such orders. */
const binding = new RegExp(
  `^(?:${[
    '(?:book|buy|order|reserve|purchase|send|submit|delete|remove|cancel|pay|publish|post) (?:a|an|the|my|it|this|that|these|those|them|one|two|three|four|some|me (?:a|an|the|some)|us|for|\\d+)',
    '(?:register|subscribe|sign up|unsubscribe|apply) (?:me|us|there|to|for|from|with)',
    '(?:buche?|kaufe?|bestelle?|reserviere?|sende?|schicke?|losche?|storniere?|kundige?|bezahle?|veroffentliche?|melde) (?:mir (?:ein|eine|einen|das|die|den)|uns|mich|ein|eine|einen|das|die|den|es|sie|ihn|meine?n?|zwei|drei|vier|\\d+)',
    '(?:reserva|compra|pide|envia|manda|borra|elimina|cancela|paga|publica|registra)(?:(?:lo|la|los|las|nos|melo|mela)| un| una| el| la| los| las| mi| dos| tres| \\d+)',
    '(?:reserve|achete|commande|envoie|supprime|annule|paie|publie)(?:-(?:le|la|les|moi))? (?:un|une|le|la|les|mon|ma|deux|trois|\\d+)',
    '(?:prenota|compra|ordina|invia|cancella|paga|pubblica) (?:un|una|il|la|lo|due|tre|\\d+)',
  ].join('|')})(?![a-z])`,
)
/**
 * “send me the price” fits binding through “send me the”, and this takes it out again. Only verbs
 * of sending are listed, so “buy me a lamp” remains a deed.
 */
const tellsMe = /^(?:send|schicke?|sende?|manda|envia|envoie) ?(?:me|mir|-?moi)(?![a-z])/
const bindingHan = /(?:预订|預訂|购买|購買|订购|下单|提交|发送|删除|刪除|注册|註冊|支付|取消)/
/**
 * A question word anywhere in the text outweighs the verb: 取消订单要多少钱 has 取消, but 多少 makes it a
 * question about the price.
 */
const asksHan = /什么|多少|吗|哪|怎么|如何/

/** Something is to be sent, bought or deleted there: that has happened only once a button for it was pressed. */
export function wantsDeed(text: string): boolean {
  // Chinese is decided on the whole text before any folding or splitting, since the verb may stand
  // in the middle of a run without spaces.
  if (bindingHan.test(text)) return !asksHan.test(text)
  return folded(text)
    .replace(address, ' ')
    .split(clauses)
    .map((clause) => bare(clause))
    .some((clause) => binding.test(clause) && !tellsMe.test(clause))
}

const creating = anyOf(
  'create, generate, make, add, configure, set up, erstelle, erzeuge, lege, crea, genera, configura, 创建, 新建, 生成, 添加',
)
const creations = anyOf(
  'api, key, token, project, app, account, integration, secret, credential, schlussel, projekt, konto, clave, proyecto, cuenta, 密钥, 项目, 账号, 账户, 令牌, 应用',
)

/**
 * Both lists need a hit, in any order and at any distance: “create an API key” qualifies, “create
 * a note” doesn't.
 */
export function lvCreationRequest10({ instruction = '' }: { instruction?: string }): boolean {
  const said = folded(instruction)
  return creating.test(said) && creations.test(said)
}
