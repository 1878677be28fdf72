/*
 * Turns a message into an order to save or delete a login, a question about the saved logins, or
 * null. The wording is kept as pattern strings built from shared pieces for a login and a site,
 * compiled once when the module loads. loginAsk matches them against a folded copy of the message
 * and uses the positions found there to cut the site and the wish out of the copy with its
 * accents. Orders are tried first, then questions about strength, then orders without a site, then
 * the other questions; the first match decides.
 */
import { folded } from '#rules/asks/order-words'
import { withoutWish } from '#rules/asks/politeness'
import type { VaultQuestion } from '#rules/pages/saved-logins'
import { listed } from '#rules/phrases'

/**
 * What a message wants of the saved logins, where its words leave no doubt. No model is asked then: it would take its
 * time, guess at what is saved, and hear a password that the user has typed along.
 */
export type LoginAsk = LoginOrder | { question: VaultQuestion }

/**
 * An order to change the vault. The site is empty when the message named none, and then the wish
 * is the whole message as it was matched.
 */
export interface LoginOrder {
  order: 'save' | 'delete'
  site: string
  /** The message up to here says what is wanted. What follows may be a password. */
  wish: string
}

/**
 * Written in lower case and, like the patterns around it, meant for text that has been through
 * folded: the regular expressions have no "i" flag, so "Passwort" would not match as typed. The
 * groups are non-capturing, which leaves "site" as the one named group.
 */
const login =
  '(?:website )?(?:log-?ins?|sign-?ins?|passwords?|credentials|login (?:data|details)|passw[oö]rte?r?|kennw[oö]rte?r?|zugangsdaten|anmeldedaten|logindaten|zugang|contrasenas?|credenciales|datos de acceso|inicios? de sesion|mots? de passe|identifiants|senhas?)'
/**
 * The lookahead refuses a name that goes on: "shop.example2" gives no site at all, rather than
 * "shop.example". A full stop that ends the sentence is allowed, as no letter or digit follows it.
 * The last slash lies outside the group and so never becomes part of the site. Use this once per
 * pattern, since a second group of the same name would be a syntax error.
 */
const site = '(?<site>(?:https?:\\/\\/)?(?:[\\p{L}\\d-]+\\.)+\\p{L}{2,}(?::\\d+)?)(?![\\p{L}\\d.-]*[\\p{L}\\d])\\/?'
const zhLogin = '(?:登录信息|登入資訊|登录|登入|密码|密碼|账号|帳號)'

/**
 * Each pattern needs a site and must match from the start of the message, but text may follow it.
 * That is how "…for shop.example: ann, hunter2" is still an order. An alternative has to stay
 * inside a group, because begins puts "^" in front of the bare string and would otherwise anchor
 * only the first one.
 */
const orders: readonly ['save' | 'delete', string][] = [
  ['save', `(?:save|store|add|remember|keep) (?:my |a |the |this )?(?:new )?${login} (?:for|to|of|at|on) ${site}`],
  ['save', `(?:save|store|add|remember|keep) (?:my |the )${site} ${login}`],
  [
    'save',
    `(?:speicher[en]?|merke? dir|hinterlege?n?|sichere?) (?:dir )?(?:(?:mein|ein)(?:e|en)? |das |die |den )?(?:neuen? |neues )?${login} (?:fur|von|bei|zu) ${site}`,
  ],
  [
    'save',
    `(?:guardar?|anadir?|anade|agregar?|recuerda|recordar) (?:mis? |las? |el |los |una? )?(?:nueva |nuevo )?${login} (?:para|de|en) ${site}`,
  ],
  [
    'save',
    `(?:enregistrer?|ajouter?|garder?|sauvegarder?|memoriser?) (?:mon |mes |les? |un )?${login} (?:pour|de|sur) ${site}`,
  ],
  ['save', `(?:请|幫我|帮我)*(?:保存|记住|添加|儲存|記住)(?:一下)?(?:我)?(?:在)?\\s*${site}\\s*的?${zhLogin}`],
  [
    'delete',
    `(?:delete|remove|forget|erase) (?:my |the )?(?:saved |stored )?${login} (?:for|to|of|at|on|from) ${site}`,
  ],
  ['delete', `(?:delete|remove|forget|erase) (?:my |the )(?:saved |stored )?${site} ${login}`],
  [
    'delete',
    `(?:losche?|loschen|entferne?n?|vergiss) (?:mein(?:e|en)? |das |die |den )?(?:gespeicherten? |gespeichertes )?${login} (?:fur|von|bei|zu) ${site}`,
  ],
  [
    'delete',
    `(?:eliminar?|borrar?|quitar?|olvidar?) (?:mis? |las? |el |los )?${login} (?:guardad[oa]s? )?(?:para|de|en) ${site}`,
  ],
  ['delete', `(?:supprimer?|effacer?|oublier?) (?:mon |mes |les? )?${login} (?:enregistres? )?(?:pour|de|sur) ${site}`],
  ['delete', `(?:请|幫我|帮我)*(?:删除|忘记|移除|刪除)(?:我)?(?:在)?\\s*${site}\\s*的?${zhLogin}`],
]

/** Without a site there is a form to fill in, and nothing else in the message. */
const newOne = [
  `(?:save|store|add) (?:a|my|another|one of my) (?:new )?${login}(?: (?:in|to) (?:the|my|your) vault)?`,
  `(?:speicher[en]?|hinterlege?n?) (?:(?:mein|ein)(?:e|en)? )?(?:neuen? |neues |weiteren? )?${login}`,
  `(?:guardar?|anadir?|anade|agregar?) (?:mis? |una? )(?:nueva |nuevo )?${login}`,
  `(?:请|幫我|帮我)*(?:保存|添加|儲存)(?:一个|一個|我的)?(?:新的?)?(?:网站)?${zhLogin}`,
]

/**
 * The flag is handed on as asks_for_secret. It separates two questions that share the operation
 * CHECK_HOST.
 */
type Operation = [VaultQuestion['operation'], asksForSecret: boolean]
const list: Operation = ['LIST', false]
const audit: Operation = ['AUDIT', false]
const check: Operation = ['CHECK_HOST', false]
/**
 * For wording that wants the password itself, "What's my password for shop.example?", where check
 * only wants to know whether there is one.
 */
const secret: Operation = ['CHECK_HOST', true]

/**
 * Used for the early exit in loginAsk alone. "Which sites have you signed me into?" contains no
 * word for a login, so without these phrases it would be turned away before its pattern is tried.
 */
const signedIn = '(?:sign(?:ed)?|log(?:ged)?) me in|angemeldet|eingeloggt|iniciado sesion|connecte'

/**
 * These must cover the whole message, apart from the marks that whole allows at its ends. Only the
 * check and secret patterns contain a site; the others lead to a null host. A new phrase has to
 * contain something that `named` finds, or it is never reached.
 */
const questions: readonly [Operation, string][] = [
  [
    audit,
    `(?:(?:which|what|on which) (?:web)?(?:sites?|pages?)|where) (?:have you|did you) (?:signed|logged|sign|log) me in(?:to|to so far| to| on)?`,
  ],
  [
    audit,
    `(?:auf welchen (?:web)?seiten|wo(?:ruberall)?|wo uberall) hast du mich (?:schon )?(?:angemeldet|eingeloggt)`,
  ],
  [audit, `en (?:que|cuales) (?:sitios|paginas|webs) has iniciado sesion(?: por mi)?`],
  [audit, `sur quels sites (?:m'as-tu|tu m'as) connecte`],
  [audit, `(?:check|audit|review|test) (?:all )?(?:of )?my (?:saved |stored )?${login}`],
  [audit, `(?:uber)?(?:prufe?|checke?) (?:alle )?meine (?:gespeicherten )?${login}`],
  [audit, `(?:comprueba|revisa|verifie|controlla|verifica) (?:todas )?(?:mis|mes|le mie|minhas) ${login}`],
  [
    list,
    `(?:which|what) (?:saved |stored )?${login} (?:do (?:you|i|we) have(?: saved| stored)?|have (?:you|i|we) (?:saved|stored)|are (?:saved|stored)|did (?:you|i) save)`,
  ],
  [
    list,
    `(?:which|what) ${login} (?:of (?:me|mine|ours) )?do you (?:have|know|keep)(?: (?:of|from|for) (?:me|mine|us|ours))?`,
  ],
  [list, `(?:show|list|tell)(?: me)?(?: all)?(?: of)? my (?:saved |stored )?(?:log-?ins|credentials)`],
  [list, `(?:show|list|tell)(?: me)?(?: all)?(?: of)? (?:my|the) (?:saved|stored) ${login}`],
  [
    list,
    `welche ${login} (?:hast du|habe ich|haben wir|sind)(?: (?:schon|alles|denn|hier|bei dir))* (?:gespeichert|hinterlegt)`,
  ],
  [
    list,
    `(?:zeige?|nenne?|liste?)(?: mir)?(?: alle)?(?: meine| die)? (?:gespeicherten|hinterlegten) ${login}(?: auf)?`,
  ],
  [list, `welche ${login} (?:hast|kennst|weisst) du(?: alle| alles| eigentlich)*(?: von mir)?`],
  [list, `(?:que|cuales) ${login} (?:mias )?(?:tienes|sabes|conoces)(?: mias| de mi)?`],
  [list, `quels? ${login} (?:as-tu|tu as|connais-tu|tu connais)(?: de moi| a moi)?`],
  [list, `(?:quali|che) ${login} (?:mie |miei )?(?:hai|conosci)(?: mie| di me)?`],
  [list, `(?:que|quais) ${login} (?:minhas )?(?:voce )?(?:tem|tens|conhece)(?: minhas| de mim)?`],
  [list, `(?:que|cuales) ${login} (?:tienes|tengo|has|he|hay|estan) guardad[oa]s?`],
  [list, `(?:muestrame|ensename|dime|lista) (?:mis|las|los) ${login} guardad[oa]s`],
  [list, `quels? ${login} (?:as-tu|ai-je|sont) enregistres?`],
  [list, `(?:你|我)?(?:都)?(?:保存|存|储存|儲存)(?:了|過|过)?(?:哪些|什么|什麼)(?:网站的|網站的)?${zhLogin}`],
  [list, `(?:有)?(?:哪些|什么|什麼)(?:网站的|網站的)?${zhLogin}(?:是|已|已经|被)*(?:保存|存)(?:了|的|過|过)*`],
  [
    check,
    `(?:do (?:you|i|we) have|is there|have (?:you|i) (?:saved|stored)) (?:a |my |any )?(?:saved |stored )?${login} (?:(?:saved|stored) )?(?:for|to|on) ${site}(?: saved| stored)?`,
  ],
  [
    check,
    `(?:hast du|habe ich|gibt es) (?:(?:mein|ein)(?:e|en)? )?(?:gespeicherten? |gespeichertes )?${login} (?:fur|von|bei|zu) ${site}(?: gespeichert| hinterlegt)?`,
  ],
  [
    check,
    `(?:tienes|tengo|hay) (?:guardad[oa]s? )?(?:mis? |la |una? )?${login} (?:guardad[oa]s? )?(?:para|de) ${site}`,
  ],
  [check, `(?:有没有|有沒有)(?:保存|存)?(?:过|過)?\\s*${site}\\s*的?${zhLogin}`],
  [
    secret,
    `(?:what(?:'s| is| was)|show me|tell me|give me) my (?:saved |stored )?${login} (?:for|to|on|at|of) ${site}`,
  ],
  [
    secret,
    `(?:wie (?:ist|lautet|war)|was ist|zeige? mir|sage? mir|nenne? mir) mein(?:e|en)? ${login} (?:fur|von|bei|zu) ${site}`,
  ],
  [secret, `(?:cual es|cuales son|cual era|dime|muestrame) (?:mis?|la) ${login} (?:para|de|en) ${site}`],
  [secret, `(?:我(?:在)?)?\\s*${site}\\s*的?(?:密码|密碼)是(?:什么|什麼|多少)`],
]

/** "Are any of my passwords weak?", "Wie sicher sind meine Passwörter?", "Check my passwords": all words are among these. */
const ofStrength = {
  password: listed(
    'password, passwords, passwort, passworter, passwortern, kennwort, kennworter, contrasena, contrasenas, passe, senha, senhas',
  ),
  rated:
    listed(`weak, strong, safe, secure, insecure, unsafe, reused, duplicate, repeated, short, simple, easy, leaked, hacked, stolen, compromised, breached, check, audit, review, test,
    schwach, schwache, stark, sicher, sichere, unsicher, unsichere, doppelt, doppelte, kurz, einfach, gehackt, gestohlen, prufe, uberprufe, checke, teste,
    debil, debiles, fuerte, fuertes, segura, seguras, insegura, inseguras, repetidas, comprueba, revisa, faible, faibles, forts, fort, sur, surs, verifie,
    debole, deboli, forti, forte, sicura, sicure, controlla, verifica, fraca, fracas, fortes`),
  own: listed(
    'i, my, mine, ich, mein, meine, meinen, meiner, tengo, mi, mis, ai, je, mon, mes, ho, mia, mie, tenho, minha, minhas',
  ),
  asks: listed(`are, is, do, have, has, were, was, how, which, check, audit, review, test, sind, ist, habe, wurden, wurde, wie, welche, welches, prufe, uberprufe, checke, teste,
    son, es, hay, tengo, que, cuales, como, comprueba, revisa, est, sont, ai, quels, verifie, sono, ho, quali, quanto, controlla, verifica, sao, tenho, quais`),
  little:
    listed(`a, an, any, some, all, of, one, been, too, enough, still, really, saved, stored, or, and, if, whether, the, got, good, in, danger, von, eine, eines, einige, alle, zu, noch, genug, gespeicherten, oder, ob, gut, worden,
    alguna, algunas, de, todas, las, la, demasiado, guardadas, si, o, mot, mots, des, un, ce, est, qu, l, d, ils, tous, trop, assez, enregistres, ou, delle, le, troppo, abbastanza, salvate, se, as, alguma, algumas, das, muito`),
}
/**
 * Chinese is written without spaces, so the word lists below would see a sentence as one unknown
 * word. This pattern takes the whole sentence instead: 我的密码安全吗？ is read as 我的, 密码, 安全 and the
 * closing particle.
 */
const zhStrength =
  /^(?:检查|看看)?我的?(?:有没有|哪些|有)?(?:弱密码|密码(?:都|够|够不够|是否|是不是|有没有)?(?:太)?(?:安全|强|弱|简单|泄露))[吗嗎么?？。]*$/

/**
 * Needs a word for a password, one for its quality, one for the owner, and the form of a question,
 * with no word left over. "What is a weak password?" fails for want of an owner, "My password is
 * weak" because it neither ends in a question mark nor begins with an asking word.
 */
function asksStrength(said: string): boolean {
  if (said.length > 120) return false
  // Splits at apostrophes and hyphens too: "est-ce que" becomes "est", "ce", "que". That is why
  // the lists hold fragments such as "qu", "l" and "d". A text without words gives an empty list,
  // which then fails the three calls of has.
  const words = said.match(/[\p{L}\d]+/gu) ?? []
  // One word may count in several groups: "check" is both an asking word and a rating one, so
  // "Check my passwords" passes without a word such as "weak".
  const has = (kind: keyof typeof ofStrength) => words.some((word) => ofStrength[kind].includes(word))
  const isAsked = /\?\s*$/.test(said) || ofStrength.asks.includes(words[0]!)
  // A single unknown word ends it. "hunter2" in "Is my password hunter2 strong?" is in no list, so
  // the message is not taken for a question about the saved passwords.
  const isAllOfIt = words.every((word) => Object.values(ofStrength).some((known) => known.includes(word)))
  return zhStrength.test(said) || (isAsked && has('password') && has('rated') && has('own') && isAllOfIt)
}

/**
 * The lookahead keeps a match from ending inside a longer word. The "d" flag records where each
 * group lies, which siteIn depends on.
 */
const begins = (pattern: string) => new RegExp(`^${pattern}(?![\\p{L}\\d])`, 'du')
/**
 * Allows an opening ¿ or ¡ and any run of spaces, closing marks and 吗 at the end, but no further
 * words. This is what keeps "Add a login page to my app" from passing as "Add a login".
 */
const whole = (pattern: string) => new RegExp(`^[¿¡]?${pattern}[\\s?!.。？！吗嗎]*$`, 'du')

const orderPatterns = orders.map(([order, pattern]) => [order, begins(pattern)] as const)
const newPatterns = newOne.map(whole)
const questionPatterns = questions.map(([operation, pattern]) => [operation, whole(pattern)] as const)
/** Each of them has one of these. Without it, the browser need not get them ready for the first message. */
const named = new RegExp(`${login}|${zhLogin}|${signedIn}`, 'u')

/**
 * The polite opening is taken off before the cut to 500 characters, so it does not use up that
 * room. The result is null whenever no pattern fits, and nothing is thrown for it.
 */
export function loginAsk(text: string): LoginAsk | null {
  // Both are of one length, so that a site keeps its accents.
  const own = withoutWish(text).slice(0, 500).normalize('NFC')
  // Each replacement puts one character in the place of one. Turning "ß" into "ss" or joining
  // several spaces into one would shift every later position, and the slices of `own` below would
  // cut in the wrong place.
  const said = folded(own.replaceAll('ß', 's').replace(/\s/g, ' '))
  if (!named.test(said)) return null
  // Finds the site in the folded text but reads it from `own`. In "Speichere mein Passwort für
  // Müller.example: ann, hunter2" the group spans 28 to 42, which gives "Müller.example". A
  // pattern without the group falls back to 0 and 0, hence an empty string.
  const siteIn = ({ indices }: RegExpExecArray) => {
    const [start, end] = indices?.groups?.site ?? [0, 0]
    return own.slice(start, end).replace(/^https?:\/\//i, '')
  }
  for (const [order, pattern] of orderPatterns) {
    const found = pattern.exec(said)
    // The match starts at 0, so its length is also where the wish ends: 42 in the example above,
    // just before the colon. Cutting any later would let a typed password into the wish.
    if (found) return { order, site: siteIn(found), wish: own.slice(0, found[0].length) }
  }
  // Stands before the audit questions because "Check my passwords" fits both and is meant for
  // STRENGTH. "Check my saved logins" has no word from the password list, falls through and
  // becomes AUDIT.
  if (asksStrength(said)) return { question: { operation: 'STRENGTH', asks_for_secret: false, host: null } }
  // The pattern covered the whole message, so nothing is left behind it that would have to be kept
  // out of the wish.
  if (newPatterns.some((pattern) => pattern.test(said))) return { order: 'save', site: '', wish: own }
  for (const [[operation, asks_for_secret], pattern] of questionPatterns) {
    const found = pattern.exec(said)
    // Questions without a site get an empty string from siteIn, which becomes null here, as in the
    // STRENGTH question.
    if (found) return { question: { operation, asks_for_secret, host: siteIn(found) || null } }
  }
  return null
}
