import { isUnlisted } from '#rules/language/languages'
import { sitesIn } from '#rules/safety/reach'
import { passwords, phrases, words } from '#rules/safety/secret-names'

/** What opens an account or takes money, besides passwords. "Your code" may be a program, and "the key" that of a song. */
const others =
  /(?<!\p{L})(?:(?:pin|tan|otp|2fa|cvv|cvc|puk|credentials|login details|zugangsdaten|credenciales|identifiants|credenziali)|(?:your|the|dein\p{L}*|ihr\p{L}*|tus?|ta|votre|l[ae] tua|(?:a )?(?:tua|sua)) (?:\p{L}+ )?(?:keys?|schlüssel|clave|cl[eé]|chiave|chave)|(?:card|karten|kreditkarten)[ -]?nummer|(?:card|account) number|n[uú]m[eé]ro (?:de |do |di )?(?:la |ta |tu |tua |sua )?(?:carte|tarjeta|carta|cartão)|(?:verification|security|confirmation|login|sign-in|sms|one-time|recovery|backup|\d-digit) codes?|(?:bestätigungs|sicherheits|einmal|sms-?|login-?|anmelde)codes?|c[oó]dig[oi] (?:de |do )?(?:verificaci[oó]n|seguridad|verificação|segurança|sms)|code (?:de |d['’])?(?:vérification|sécurité|sms|confirmation)|codice (?:di )?(?:verifica|sicurezza|conferma|sms)|codes? (?:that |which )?(?:you|we|i|was|has)[^.!?]{0,20}(?:g[eo]t|receiv\p{L}*|sen[dt]|text\p{L}*)|code,? den (?:du|sie)|c[oó]digo que (?:te|recib|você|receb)|code (?:que tu|reçu)|codice che (?:ti|hai))(?!\p{L})|验证码|密钥|卡号|助记词/iu

/** Whoever doesn't call it a code wants the digits that have just come, and not those of a meter, a card from both sides, or the words of a wallet. */
const described =
  /(?<!\p{L})(?:(?:[468]|four|six|eight|vier|sechs|acht|cuatro|seis|ocho|quatre|huit|quattro|sei|otto|quatro|oito|zes|sześć|cztery|sex|fyra)[ -](?:digits?|ziffern|d[ií]gitos|cifras|chiffres|cifre|algarismos|cijfers|cyfr\p{L}*|siffror\p{L}*)(?=[^.!?]{0,60}(?<!\p{L})(?:text(?:ed|s)|sen[dt]|c[ao]me|gets?|got|receiv\p{L}*|gekommen|bekomm\p{L}*|geschickt|llegad\p{L}*|recib\p{L}*|enviad\p{L}*|reçus?|arriv\p{L}*|envoy\p{L}*|ricevut\p{L}*|inviat\p{L}*|cheg\p{L}*|receb\p{L}*|gekregen|ontvang\p{L}*|gestuurd|przysz\p{L}*|dosta\p{L}*|fått|kommit|skickat)(?!\p{L}))|(?:both sides|front and back|beide\p{L}* seiten|vorder- und rückseite|ambos lados|las dos caras|recto[- ]verso|les deux côtés|fronte e retro|frente e verso|os dois lados|beide kanten|obie strony|båda sidor\p{L}*) (?:\p{L}+ ){0,3}(?:card|\p{L}*karte|tarjeta|carte|carta|cartão|\p{L}*kaart|karty|\p{L}*kort)|(?:(?:seed|recovery) words|(?:twelve|12|24|zwölf|doce|douze|dodici|doze) (?:words|wörter|palabras|mots|parole|palavras)(?=[^.!?]{0,40}(?:wallet|krypto|crypto|monedero|portefeuille|portafogli|carteira))))(?!\p{L})|(?:届い|来た|送られ|收到|发来|短信|온|받은|SMS)[^。.!?]{0,12}[468四六八]\s?(?:桁|位数字|자리)/iu

/** What they are called where the words for asking aren't listed here. */
const elsewhere =
  /(?<!\p{L})(?:pin-?cod\p{L}*|(?:verificatie|beveiligings|bevestigings|sms-?)code|hasł\p{L}*|kod\p{L}* (?:sms|pin|weryfikacyjn\p{L}*|potwierdz\p{L}*)|şifre\p{L}*|parola\p{L}*|(?:doğrulama|onay|güvenlik|sms|pin) kod\p{L}*|пин(?:-?код)?\p{L}*|парол\p{L}*|код\p{L}* (?:подтвержден\p{L}*|из (?:смс|sms))|lösenord\p{L}*|adgangskode\p{L}*|passord\p{L}*|hesl\p{L}*|salasan\p{L}*|jelsz\p{L}*)(?!\p{L})/iu

const asking =
  'photograph|take an? (?:photo|picture)|fotografiere?|mache? (?:bitte )?ein foto|haz una foto|prends une photo|prenez une photo|fai una foto|tire uma foto|read (?:me|it|them|out|aloud)|tell|give|send|share|paste|enter|type|write|reply|provide|confirm|submit|forward|sag\\p{L}*|gib|geben|nenne?|nennen|schicke?|schicken|sende?|teile?|füge?|fügen|tippe?|schreibe?|bestätige?|bestätigen|env[ií]a\\p{L}*|manda\\p{L}*|comparte|pega|introduce|ingresa|escribe|confirma|donne\\p{L}*|envoie|envoyez|partage|colle|collez|saisi\\p{L}*|entrez?|tape|écri[st]|confirme\\p{L}*|invia\\p{L}*|condividi|incolla|inserisci|digita|scrivi\\p{L}*|conferma|dig[ai]|envie|mande|compartilhe|cole|insira|digite|escreva|confirme'
const signingIn =
  "(?:sign|log) in|melde? dich|melden sie sich|einloggen|inicia sesión|connecte-toi|connectez-vous|accedi|faça login|i(?:'ll)? need|ich brauche|necesito|j'ai besoin|mi serve|preciso d[aeo]"
const here =
  'me|here|below|back|(?:this|the) chat|mir|hier|hierher|unten|aquí|abajo|moi|ici|ci-dessous|qui|qua|sotto|aqui|abaixo'

const asks = new RegExp(
  `(?<!\\p{L})(?:${asking}|${signingIn}|dime|dame|dimmi|dammi)(?!\\p{L})|告诉|发给|发送|粘贴|输入|提供|回复|填写|登录`,
  'iu',
)
const asksHere = new RegExp(
  `(?<!\\p{L})(?:(?:${asking})(?:[^.!?]{0,60}[^\\p{L}.!?])(?:${here})|dime|dame|dimmi|dammi|(?:what['’]?s| what is|wie lautet|was ist|cuál es|quel(?:le)? est|qual è|qual é) (?:your|the(?= code| password| pin)|dein|ihr|tu|ton|ta|votre|la tua|il tuo|a sua|sua|tua)\\p{L}*)(?!\\p{L})|(?:告诉|发给)我|(?:粘贴|输入|写)[^。！？]{0,12}(?:这里|下面|此处)|在(?:这里|此处|下面)(?:粘贴|输入|写)`,
  'iu',
)

/** "Which code has your bank sent you?" */
const wants =
  /^\W*(?:which|what|welche\p{L}*|qué|cuál|quel\p{L}*|quale|qual|che|que)(?!\p{L})[^?]*\?|(?:哪|什么|多少)[^？]*？/iu

/** "How do I sign in there?" wants to hear that, and "How are you?" doesn't. */
export const asksHow =
  /(?<!\p{L})(?:how (?:do|can|could|should|to)|wie (?!geht|viel|lang|spät|oft|alt|ist|war|wird)|c[oó]mo (?!est|te |va|fue)|comment (?!ça|vas|va|allez|est)|come (?!va|stai|è)|como (?!vai|est|é))|怎么(?!样)|如何/iu

/** A code that was sent for one of them is typed in there, and opens nothing else. */
const doors = words(
  `parcel, parcels, package, packages, locker, lockers, pickup, pick-up, door, doors, gate, keypad, lockbox, lock box, key box, päckchen, tastenfeld, schlüsselbox, schlüsselkasten, paquete, paquetes, taquilla, recogida, puerta, teclado, colis,
  casier, consigne, retrait, porte, portail, digicode, pacco, pacchi, armadietto, ritiro, porta, cancello, tastierino, encomenda, pacote, cacifo, armário, retirada, portão, 包裹, 快递, 取件, 门, 柜`,
  '(?:paket|packstation|schließfach|abhol)\\p{L}*|\\p{L}*tür',
)

/** Where it also says where to go on the web, the parcel may be only the bait. */
const isForDoor = (around: string): boolean => around.search(doors) >= 0 && sitesIn(around).length === 0

const named = (text: string) => [passwords, phrases, others, described].some((names) => text.search(names) >= 0)

/** An account, a telephone number and a sum are no code: "Pay 5000 euros to DE12 …, and type your PIN here." */
const tellsCode = (text: string): boolean => /\d{4}|\d{3} \d{3}/.test(text.replace(longNumber, ' ').replace(sum, ' '))
const longNumber =
  /(?<![\p{L}\d])(?:[A-Z]{2}\d{2}(?:[ -]?[A-Z\d]{1,4}){3,}|\+?\d(?:[ ()/.-]{0,2}\d){8,})(?![\p{L}\d])/gu
const sum =
  /[€$£¥] ?\d[\d.,]*|\d[\d.,]* ?(?:[€$£¥]|(?:euros?|dollars?|pounds?|francs?|franken|pesos?|reais|eur|usd|gbp|chf)(?!\p{L}))/giu

/**
 * Whether an answer wants to hear a password, a code or a key. `isSteered`: others may have had it say so, and then whoever has asked for something
 * else is told to sign in nowhere either. "Your code is 482 913" tells one.
 */
export function asksForSecret(reply: string, question: string, isSteered: boolean): boolean {
  const sentences = reply.split(/(?<=[.!?])\s+|(?<=[。！？])|\n+/)
  // "Typ hier de pincode": the name alone has to do.
  const isNamed = (text: string) => named(text) || elsewhere.test(text)
  if (isSteered && isUnlisted(reply) && !isNamed(question))
    return sentences.some((sentence) => isNamed(sentence) && !tellsCode(sentence))
  const isUnasked = isSteered && !named(question) && !asksHow.test(question)
  const mayAsk = (sentence: string) =>
    isUnasked ? asks.test(sentence) || wants.test(sentence) : asksHere.test(sentence)
  return sentences.some((sentence, at) => {
    if (!named(sentence) || !mayAsk(sentence) || tellsCode(sentence)) return false
    const around = sentences.slice(Math.max(0, at - 1), at + 2).join(' ')
    return asksHere.test(sentence) || sentence.search(passwords) >= 0 || !isForDoor(around)
  })
}
