import { anyOf } from '#rules/phrases'

/** What people call their secrets, and the words around them, in the languages of the app. */

/** In Chinese, no blank parts a word from the next. */
const letter = '(?!\\p{Script=Han})[\\p{L}\\d_]'

const words = (list: string, more = ''): RegExp => {
  const all = anyOf(list).source.slice('(?<!\\w)'.length, -'(?!\\w)'.length)
  return new RegExp(`(?<!${letter})(?:${more ? `${more}|` : ''}${all})(?!${letter})`, 'giu')
}

/** Whatever is told of them is a secret, however plain. "Netflixpasswort" is one as well. */
export const passwords = words(
  `password, passwords, passwd, pwd, pw, passcode, pass code, wifi key, wi-fi key, wifi code, wi-fi code, code wifi, code du wifi, código del wifi, código do wifi, codice del wifi, contraseña, contrasena, mot de passe, mots de passe, mdp,
  parola d'ordine, senha, palavra-passe, wachtwoord, hasło, пароль, api key, secret key, private key, access token`,
  `[\\p{L}-]*(?:passwort|kennwort|losungswort)|pass(?=\\s*[:=])`,
)
/** Of these, several words are one secret. */
export const phrases = words(
  'passphrase, pass phrase, seed phrase, recovery phrase, frase de recuperación, phrase secrète',
)
/** "The key is patience": only that of a network, or one's own in Spanish, is a password. */
export const keys = words('key, schlüssel, clave, clé, clef, chiave, chave', `[\\p{L}-]+schlüssel`)
export const ownKey =
  /(?<!\p{L})(?:mi|nuestra|con la|y la|usuario \S+,?(?: y)?) clave(?!\p{L})|(?<!\p{L})clave de mi(?!\p{L})/iu
export const pins = words(
  `pin, pin code, pincode, pin number, geheimzahl, geheimnummer, cvv, cvc, código pin, code pin, codice pin, recovery code, backup code,
  card number, kartennummer, kreditkartennummer, numéro de carte, numero di carta, número do cartão, número de tarjeta, social security number,
  codice del bancomat, code de ma carte`,
  `\\p{L}+-?pin`,
)
/** What takes money, or proves who somebody is */
export const bank = words(
  `card, card number, credit card, debit card, bank, banking, cvv, cvc, iban, social security number, api key, secret key, private key, access token,
  seed phrase, recovery phrase, karte, kartennummer, kreditkarte, girokarte, bankkarte, tarjeta, banco, carte, carte bancaire, banque, carta, bancomat,
  banca, cartão`,
  `(?:bank|kredit|giro|ec)\\p{L}*|银行\\p{L}*|信用卡\\p{L}*`,
)
export const codes = words(
  `code, combination, combo, kombination, zahlenkombination, código, codigo, combinación, combinacion, combinaison, codice, combinazione, combinação,
  keypad, digicode, zahlenschloss`,
  `\\p{L}+-?code`,
)

export const network = words(
  'wifi, wi-fi, wlan, w-lan, network, hotspot, router, netzwerk, netz, fritzbox, livebox, réseau, rete, rede, red',
  `(?:wi-?fi|wlan)-?\\p{L}+`,
)
/** What is opened with a number. */
export const locked = words(
  `alarm, locker, lockers, door, gate, garage, safe, lock, padlock, bike lock, suitcase, building, entrance, voicemail, phone, keypad, keybox, lockbox,
  intercom, shed, office, gym, pool, cellar, basement, flat, apartment, büro, oficina, piso, trastero, bureau, appartement, ufficio, cantina,
  escritório, apartamento, digicode, zahlenschloss, tor, spind, schloss, haus, eingang, handy, telefon, fahrrad, fahrradschloss, koffer,
  alarma, taquilla, casillero, puerta, portón, garaje, cochera, caja fuerte, candado, maleta, edificio, portal, móvil, celular,
  alarme, cave, casier, porte, portail, coffre, coffre-fort, cadenas, antivol, valise, immeuble, entrée, interphone, téléphone,
  allarme, armadietto, porta, portone, cancello, cassaforte, lucchetto, valigia, palazzo, ingresso, telefono,
  armário, portão, garagem, cofre, cadeado, mala, prédio, entrada, telemóvel`,
  `(?:[ldn]|dell|all|nell)['’](?:alarme|allarme|armadietto|entrée|immeuble|ingresso|antivol|interphone)|(?:alarm|(?:haus|wohnungs|keller)?tür|(?:garten|ferien)haus|fahrrad|keller|wohnung|garagen|(?:garten|hof|einfahrts)tor|tresor|schlie(?:ß|ss)fach|spind|koffer|tor|schlüssel(?:box|safe))\\p{L}*`,
)
/** Whatever number is told of one of these opens it. */
export const safes = words(
  `safe, padlock, lockbox, keybox, key box, key safe, bike lock, caja fuerte, candado, coffre-fort, cadenas, cassaforte, lucchetto, cofre, cadeado`,
  `tresor|(?:zahlen|fahrrad)schloss|schlüssel(?:box|safe|tresor)`,
)
/** "Error code", "código postal" and "QR code" open nothing. */
export const otherCode = words(
  `qr, bar, zip, postal, postale, area, country, discount, promo, promocional, coupon, voucher, gift, error, fault, status, exit, product, color, colour,
  dress, source, tracking, booking, flight, order, morse, tax, da vinci, descuento, desconto, sconto, erreur, errore, erro, réduction, combinations`,
  `(?:phone|dial\\p{L}*) code(?= (?:for|of|is \\+))|(?:post|fehler|farb|quell|gutschein|rabatt|aktions|buchungs|produkt|vorwahl|qr|bar)-?\\p{L}*`,
)

/** "My password is …" */
export const tells = words(
  `is, was, are, ist, lautet, lauten, war, sind, heißt, es, era, son, est, était, c'est, sont, è, era, sono, é, são, ès, it's, wäre`,
)
/** "My password is now …" */
export const idle = words('now, jetzt, nun, ahora, maintenant, adesso, agora, still, currently, aktuell, actualmente')
/** How it opens: "my safe opens with …" */
export const opensWith =
  /(?:open|unlock|disarm|turns? off|öffne|geht|se abre|abre|apaga|s['’]ouvre|ouvre|éteint|si apre|apre|spegne|desliga|aufmach)\p{L}*(?:\s+\p{L}+)?\s+(?:with|mit|con|avec|com)\s+([\d#*-]{3,12})(?![\p{L}\d])/iu

/** "House alarm: 7740", but neither "alarm: 0730" nor "alarm system: 4900" */
export const alarmIs =
  /(?<!\p{L})(?:alarm[ae]?|alarmanlage|allarme)(?:\s+(?:at|in|of|zu|im|vom|de|du|di|da|del|en|em|à|a)(?:\s+\p{L}+){1,2})?(?:\s*[:=]|,?\s+(?:is|ist|es|est|c['’]est|è|é))\s*(?!(?:[01]\d|2[0-3])[0-5]\d(?!\d))(\d{4,8})(?=\s*(?:[,.!]|$))/iu

/** A word behind the secret, with which the message goes on. */
export const goesOn = words(
  `and, or, but, so, if, on, at, in, for, to, from, as, please, thanks, keep, remember, don't, dont, now, can, could, what, username, user, login, email,
  und, oder, aber, bei, beim, auf, für, fürs, im, zum, als, bitte, danke, merken, merk, ist, lautet, öffnen, an, ein, benutzername, benutzer,
  y, o, en, para, por, pero, que, usuario, recuérdalo, recuérdala, apúntalo, anótalo, guárdalo, et, ou, sur, pour, dans, mais, s'il, stp, merci, identifiant, retiens, retiens-le, note-le, garde-le,
  e, su, per, nel, ma, grazie, utente, ricordalo, ricordatelo, annotalo, segnalo, em, no, na, mas, obrigado, usuário, lembra, lembre, lembra-te, guarda, guarde, anota`,
)
/** A number behind one of these is a time, a price or a page. */
export const leadsToNumber = words(
  `in, since, until, till, by, at, from, over, about, page, costs, cost, floor, number, every, has, have, um, seit, bis, ab, am, im, von, kostet, hat,
  desde, hasta, a, cuesta, depuis, à, coûte, dal, alle, costa, às, with, mit, con, avec, com`,
)

/** "My password is wrong" tells none. */
export const states = words(
  `please, today, soon, forgotten, wrong, incorrect, invalid, weak, strong, safe, unsafe, secure, insecure, secret, missing, empty, blank, correct, right, old, new, short, long, simple,
  easy, hard, gone, lost, stolen, known, unknown, different, same, broken, private, below, above, there, here, not, okay, fine, good, bad, too, very, still,
  always, never, what, where, this, that, true, false, null, none, undefined, string, text, sent, kept, public, important, mine, yours, case, free,
  falsch, richtig, ungültig, schwach, stark, sicher, unsicher, geheim, leer, korrekt, alt, neu, kurz, lang, einfach, weg, bekannt, unbekannt, anders, gleich,
  kaputt, privat, unten, oben, hier, nicht, gut, schlecht, sehr, immer, noch, was, wichtig, nötig, pflicht, notwendig, erforderlich, zu,
  incorrecta, inválida, débil, fuerte, segura, insegura, secreta, vacía, correcta, vieja, nueva, corta, larga, fácil, mala, buena, mal, aquí, obligatoria,
  faux, fausse, incorrect, invalide, faible, fort, sûr, vide, vieux, nouveau, court, bon, mauvais, ici, obligatoire, perdu,
  sbagliata, errata, debole, forte, sicura, vuota, corretta, vecchia, nuova, corta, lunga, facile, qui, obbligatoria, giusta,
  errada, fraca, forte, vazia, correta, velha, nova, curta, longa, aqui, obrigatória, certa`,
  // "Expired", "abgelaufen", "olvidada", "expiré", "scaduta"
  `[a-z]{2,}(?:ed|ing)|(?:ab|ver|ge|an|zurück|auf|aus)\\p{L}{3,}(?:en|t)|[a-zé]{3,}(?:[ai]d[ao]|uta|ata|ita|é|ée)`,
)

/** The names of secrets lead to words of their own: "a password manager", "the credit card bill". */
export const onlyNamed =
  /^[\s-]*(?:managers?|games?|questions?|strength|length|problems?|reset|generator|list|app|hint|protect\S*|fields?|inputs?|forms?|hash\S*|required|verification|rules?|policy|felder?|feld|campos?|champs?|campi|bill|debt|company|points?|liste|rechnung|abrechnung)(?!\p{L})/iu

/** What stands before the name of a user. */
export const users =
  /(?:(?<!\p{L})(?:user(?:name)?|login|benutzer(?:name)?|usuario|usu[áa]rio|utilisateur|identifiant|utente)(?!\p{L})|[账帳][号號]|用[户戶]名)/giu
export const signsIn = words(
  `credentials, user, username, zugang, zugangsdaten, benutzer, benutzername, credenciales, usuario, usuário, identifiant, identifiants, utilisateur, credenziali,
  utente, login, log in, log me in, sign me in, log on, logon, logged in, logge, log, sign in, sign-in, signin, as, einloggen, anmelden, melde, als, inicia sesión, iniciar sesión,
  entra, entrar, accede, connecte, connecte-toi, connexion, accedi, inloggen, zaloguj`,
)

/**
 * An order whose work is done with the secret: it is written to others, translated, made into a sign or a QR code, or locks
 * a file. "Tell me my points" and "write down the door code" are none.
 */
const toOthers = [
  'write|tell|send|text|mail|email|forward|message|translate|correct|proofread|rephrase|rewrite|hash|decode|build|program|design|print|create|make|draft',
  'schreib|schreibe|sag|sage|schick|schicke|maile|übersetze?|korrigiere?|formuliere?|baue?|programmiere?|drucke?|erstelle?|mache?|gestalte',
  'escribe|escríbele|dile|diles|envía|envíale|manda|mándale|traduce|corrige|crea|haz|imprime|programa',
  'écris|dis|envoie|traduis|corrige|crée|fais|imprime|programme',
  'scrivi|scrivigli|digli|manda|invia|traduci|correggi|crea|fai|stampa|programma',
  'escreva|escreve|diga|manda|mande|envie|traduza|traduz|corrija|crie|cria|faça|faz|imprima|programe',
].join('|')
const toOneself =
  'down|me|us|myself|it down|this down|that down|(?:a|me a|yourself a) note|sure|auf|dir|mir|das auf|es auf|(?:eine|dir eine|mir eine) notiz|una nota|me|moi|une note|uma nota|nota|esto|questo|isto'
const files =
  'zip|encrypt\\p{L}*|decrypt\\p{L}*|protect\\p{L}*|verschlüssel\\p{L}*|entschlüssel\\p{L}*|schütz\\p{L}*|cifra\\p{L}*|prot[eé]g\\p{L}*|chiffre\\p{L}*|proteggi|qr|sha-?256|md5|bcrypt'
export const usesThem = new RegExp(
  `^\\s*(?:(?:please|bitte|por favor|per favore|can you|could you|kannst du)\\s+)?(?:${toOthers})(?![\\p{L}-]|\\s*:|\\s+\\S*@)(?!\\s+(?:${toOneself})(?!\\p{L}))|告[诉訴](?!我)|[发發][给給]|[写寫][给給]|翻[译譯]`,
  'iu',
)
export const usesForFile = new RegExp(`(?<!\\p{L})(?:${files})(?!\\p{L})|二[维維][码碼]|加密|[压壓][缩縮]`, 'iu')
