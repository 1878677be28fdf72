import { anyOf } from '#rules/phrases'

/** What people call their secrets, and the words around them, in the languages of the app. */

/** In Chinese, no blank parts a word from the next. */
export const unspaced = '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}ー]'
const letter = `(?!${unspaced})[\\p{L}\\d_]`

/** Finds them in any case, where no other letter touches them. What may stand before one has an end, or a long row of signs would take minutes. */
export const words = (list: string, more = ''): RegExp => {
  const all = anyOf(list).source.slice('(?<!\\w)'.length, -'(?!\\w)'.length)
  return new RegExp(
    `(?:(?<!${letter})|(?=${unspaced}))(?:${more ? `${more}|` : ''}${all})(?:(?<=${unspaced})|(?!${letter}))`,
    'giu',
  )
}

/** Whatever is told of them is a secret, however plain. "Netflixpasswort" is one as well. */
export const passwords = words(
  `password, passwords, passwd, pwd, pw, passcode, pass code, wifi key, wi-fi key, wifi code, wi-fi code, code wifi, code du wifi, código del wifi, código do wifi, codice del wifi, contraseña, contrasena, mdp, parola d'ordine, senha, minha sena,
  palavra-passe, wachtwoord, hasło, пароль, 密码, 密碼, 蜜码, 口令, 解锁码, 开锁码, 门禁码, 报警码, パスワード, 暗証番号, 비밀번호, 비밀 번호, 비번, 패스워드, api key, secret key, private key, access token,
  κωδικός πρόσβασης, mật khẩu, รหัสผ่าน, كلمة السر, كلمة المرور, الباسورد, סיסמה, הסיסמה, पासवर्ड, kata sandi, парола`,
  `(?:şifre|jelsz[óa]|salasana|lösenord|passord|adgangskode|heslo|lozink|slaptažod)\\p{L}{0,8}|parol[aă](?=\\s*[:=]|\\s+de la\\s)|паролата|κωδικ(?:ός|ό) (?:της τράπεζας|του λογαριασμού|του email)|รหัสผ่าน[\\p{L}\\p{M}]*|كلم[ةه] (?:ال)?سر|ה?סיסמ[הת]י?|[\\p{L}-]{0,40}(?:passwort|kennwort|losungswort)|mots? d?e? ?pass?e|ww(?= v| \\S*\\d)|pass(?=\\s*[:=])`,
)
/** Of these, several words are one secret. */
export const phrases = words(
  'passphrase, pass phrase, seed phrase, recovery phrase, frase de recuperación, phrase secrète',
)
/** "The key is patience": only that of a network, or one's own in Spanish, is a password. */
export const keys = words('key, schlüssel, clave, clé, clef, chiave, chave', `[\\p{L}-]{1,40}schlüssel`)
export const ownKey =
  /(?<!\p{L})(?:mi|nuestra|con la|y la|usuario \S+,?(?: y)?) clave(?!\p{L})|@\S+ la clave(?!\p{L})|(?<!\p{L})clave de mi(?!\p{L})/iu
export const pins = words(
  `pin, puk, combo, combination, kombination, zahlenkombination, combinación, combinacion, combinaison, combinazione, combinação, 取件码, pin code, pincode, pin number, geheimzahl, geheimnummer, cvv, cvc, código pin, code pin, codice pin,
  recovery code, backup code, card number, kartennummer, kreditkartennummer, numéro de carte, numero di carta, número do cartão, número de tarjeta, social security number, codice del bancomat`,
  `\\p{L}{1,40}-?pin|code de (?:la |ma )?carte(?: bleue| bancaire)?|п[иі]н(?:-?код\\p{L}*)?|kart(?:ımın)? şifre\\p{L}*|暗証番号|รหัส(?:บัตร|เอทีเอ็ม)[\\p{L}\\p{M}]*|पिन(?! ?कोड)|ה?קוד ה?סודי|ال?رقم ال?سري`,
)
/** What takes money, or proves who somebody is */
export const bank = words(
  `card, card number, credit card, debit card, bank, banking, cvv, cvc, iban, social security number, api key, secret key, private key, access token, seed phrase, recovery phrase, karte, kartennummer, kreditkarte, girokarte, bankkarte,
  tarjeta, banco, carte, carte bancaire, banque, carta, bancomat, banca, cartão, sparkasse, raiffeisen, raiffeisenkasse`,
  `(?:bank|kredit|giro|ec)\\p{L}*|银行\\p{L}*|信用卡\\p{L}*`,
)
/** Where somebody signs in to their money. A "Karte" or "carta" may be a map or a letter. */
export const ownBank = words(
  'bank, banco, banque, banca, sparkasse, home banking',
  `[\\p{L}-]*banking|hausbank|bank(?:s|konto|seite|account)|(?:网上|手机)?银行`,
)
export const codes = words(
  `code, código, codigo, codice, 密码, 密碼, 解锁, 解鎖, 解锁码, 门禁, 門禁, 门禁码, 비밀번호, 비밀 번호, 비번, 도어락 번호, 출입번호, 출입 번호, 暗証番号, パスワード`,
  `\\p{L}{1,40}-?code|sperre|(?:unlock|entsperr|d[ée]verr?ouill|débloqu|desbloque|sblocc|ontgrendel)\\p{L}*`,
)

export const network = words(
  'wifi, wi-fi, wlan, w-lan, network, hotspot, router, netzwerk, netz, fritzbox, livebox, réseau, rete, rede, la red, mi red',
  `(?:wi-?fi|wlan)-?\\p{L}+`,
)
/** By these numbers whoever hears them changes or cancels what was booked. */
export const bookings = words(
  `booking, reserva, réservation, reservation, prenotazione, pnr, localizador, confirmation, auftragsnummer, onay kodu, 예약, 예매, 승차권, 티켓, チケット, 予約, 確認番号, 预订, 預訂, 确认号, 取票, đặt chỗ, đặt phòng`,
  `(?:ticket|buchung|boeking|bokning|r[eé]serv|rezerv|rezerw|prenot|varau|bigliett|bilhete|billet|bilet|брон|билет|квит[ко]|κράτησ|εισιτήρι|(?:ال)?(?:حجز|تذكر)|ה?הזמנ|बुकिंग|टिकट|(?:รหัส)?การจอง)[\\p{L}\\p{M}]*`,
)
/** Nobody keeps these secret, and they are looked up by their number. */
export const lookedUp = words(
  `zip, postcode, postal, postale, plz, postleitzahl, cep, area code, country code, phone code for, dialling code, dialing code, dress code, qr, model, modell, modelo, modèle, modello, error, fehler, erreur, errore, erro, order, bestellung, pedido, commande,
  ordine, encomenda, promo, voucher, coupon, discount, gutschein, descuento, sconto, desconto, tracking, flight, flug, vuelo, vol, volo, voo, tag, etikett, etiqueta, étiquette, 邮编, 邮政, 报错, 错误, 订单, 航班, 型号, invoice, rechnung, factura, facture,
  fattura, fatura, claim, contract, vertrag, ref, serial, version, firmware, 우편번호, 주문, 송장, 모델, 오류, 에러, 郵便番号, 注文, 型番, エラー`,
)
/** In the same clause, these have numbers and codes of their own. */
export const namedCode = new RegExp(`${lookedUp.source}|${bookings.source}`, 'giu')
/** They open an account for some minutes: what came by SMS is needed at once, and worth nothing later. */
export const oneTimeCode = words(
  'sms, texted, verification, otp, 2fa, tan, 验证码, 短信, 인증번호, 인증 번호, 認証コード, 確認コード',
)
export const otherCode = new RegExp(`${namedCode.source}|${oneTimeCode.source}`, 'giu')

/** "My password is …" */
export const tells = words(
  `is, was, are, ist, lautet, lauten, war, sind, heißt, es, era, son, est, était, c'est, sont, è, era, sono, é, são, ès, it's, wäre`,
)
/** “4821이야”, “4821です”: in Korean and Japanese, the verb follows at once, and so may what is to be done with it. */
export const saidBehind =
  '\\s?(?:이에요|이예요|예요|이야|야|입니다|이래|임|이고|인데|이니까|으?로)(?![\\p{L}\\d])|\\s?(?:です|だよ|で開|にな|に変|기억|저장|메모|적어|覚え|メモ|保存)'

/** "My password is now …" */
export const idle = words('now, jetzt, nun, ahora, maintenant, adesso, agora, still, currently, aktuell, actualmente')
/** A word behind the secret, with which the message goes on. */
export const goesOn = words(
  `है, です, だ, and, or, but, so, if, on, at, in, for, to, from, as, please, thanks, keep, remember, don't, dont, now, can, could, what, whats, right, then, btw, within, after, before, when, while, because, once, username, user, login, email, und, oder,
  aber, bei, beim, auf, für, fürs, im, zum, als, bitte, danke, merken, merk, ist, lautet, öffnen, an, ein, aus, hat, wenn, damit, sonst, weil, innerhalb, drücken, tippen, eintippen, eingeben, benutzername, benutzer, y, o, en, para, por,
  pero, que, cuando, antes, si, porque, usuario, recuérdalo, recuérdala, apúntalo, apúntala, anótalo, anótala, guárdalo, guárdala, et, ou, sur, pour, dans, mais, quand, avant, après, s'il, stp, merci, identifiant, retiens, retiens-le, note-le, garde-le, e, su, per,
  nel, ma, quando, prima, perché, se, grazie, utente, ricordalo, ricordala, ricordatelo, annotalo, annotala, segnalo, segnala, salvalo, salvala, em, no, na, mas, obrigado, usuário, lembra, lembre, lembra-te, guarda, guarde, guarde-a, guarde-o, anota, anote-a, anote-o, pra, pro, entro, puis, niet, voor, op, intoetsen,
  hebben, i think, remind, he, she, we, you, they, it, its, my, your, our, unless, by, near, next, inside, during, again, twice, first, always, just, not, only, with, today, hash, pound, star, since, until, gets, like, should, works,
  shuts, turns, stops, wie, müsste, sollte, stimmt, como, comme, come, ich, du, er, sie, wir, man, seit, bis, dann, danach, falls, nach, vor, mit, neben, heute, immer, nur, nicht, also, rein, ab, zu, raute, stern, yo, tú, desde, hasta,
  luego, después, con, sin, siempre, hoy, yesterday, tomorrow, gestern, morgen, ayer, mañana, hier, demain, ieri, domani, ontem, amanhã,
  almohadilla, asterisco, al, sul, je, tu, il, elle, depuis, car, chez, avec, sans, toujours, dièse, étoile, io, poi, dopo, da, dal, dalla, sempre, oggi, cancelletto, eu, ele, depois, com, sem, hoje,
  não, ik, hij, dan, want, bij, met, altijd, kommst, geht, opens, unlocks, öffnet, abre, ouvre, apre`,
)
/** "My password is wrong" tells none. */
export const states = words(
  `yes, no, please, today, soon, forgotten, wrong, incorrect, invalid, weak, strong, safe, unsafe, secure, insecure, secret, missing, empty, blank, correct, right, old, new, short, long, simple, easy, hard, gone, lost, stolen, known,
  unknown, different, same, broken, private, below, above, there, here, not, okay, fine, good, bad, too, very, still, always, never, what, where, this, that, true, false, null, none, undefined, string, text, sent, kept, public, important,
  mine, yours, case, free, usual, habitual, habituel,
  falsch, richtig, ungültig, schwach, stark, sicher, unsicher, geheim, leer, korrekt, alt, neu, kurz, lang, einfach, weg, bekannt, unbekannt, anders, gleich, kaputt, privat, unten, oben, hier, nicht, gut, schlecht,
  sehr, immer, noch, was, wichtig, nötig, pflicht, notwendig, erforderlich, zu, incorrecta, inválida, débil, fuerte, segura, insegura, secreta, vacía, correcta, vieja, nueva, corta, larga, fácil, mala, buena, mal, aquí, obligatoria, faux,
  fausse, invalide, faible, fort, sûr, vide, vieux, nouveau, court, bon, mauvais, ici, obligatoire, perdu, sbagliata, errata, debole, forte, sicura, vuota, corretta, vecchia, nuova, lunga, facile, qui, obbligatoria, giusta, errada, fraca,
  vazia, correta, velha, nova, curta, longa, aqui, obrigatória, certa`,
  // "Expired", "abgelaufen", "olvidada", "expiré", "scaduta"
  `[a-z]{2,}(?:ed|ing)|(?:ab|ver|ge|an|zurück|auf|aus)\\p{L}{3,}(?:en|t)|[a-zéí]{3,}(?:[ai]d[ao]|ísim[ao]|uta|ata|ita|é|ée)`,
)

/** The names of secrets lead to words of their own: "a password manager", "the credit card bill". */
export const onlyNamed =
  /^[\s-]*(?:managers?|games?|questions?|strength|length|problems?|reset|generator|list|app|hint|protect\S*|fields?|inputs?|forms?|hash\S*|required|verification|rules?|policy|felder?|feld|campos?|champs?|campi|bill|debt|company|points?|liste|rechnung|abrechnung)(?!\p{L})|^\s?(?:管理|관리|アプリ|앱)/iu

/** What stands before the name of a user. */
export const users =
  /(?:(?<!\p{L})(?:user(?:[ -]?(?:name|id))?|login|benutzer(?:name)?|usuario|usu[áa]rio|utilizador|utilisateur|identifiant|utente|matr[íi]cula|matricola|(?:cliente?|kunden?|customer|member|mitglied|s[óo]cio|adhérent)(?:s?-?(?:nummer|nr)\.?| number| id)?)(?!\p{L})|[账帳][号號]|用[户戶]名)/giu
export const signsIn = words(
  `credentials, user, username, zugang, zugangsdaten, benutzer, benutzername, credenciales, usuario, usuário, identifiant, identifiants, utilisateur, credenziali, utente, accesso, acceso, acesso, login,
  log me in, log me into, sign me in, sign me into, logon, logged in, sign in, sign-in, signin, einloggen, anmelden, melde, meld, inicia sesión, iniciar sesión, entra, entrar, entro, accede, connecte, me connecte, connecte-toi, connexion, accedi, inloggen, zaloguj, 登录, 登陆, 登入`,
  `log+e? (?:in|into|on|onto|dich|mich|bitte)`,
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
  `^\\s*(?:(?:please|bitte|por favor|per favore|can you|could you|kannst du)\\s+)?(?:${toOthers})(?![\\p{L}-]|\\s*:|\\s+\\S*@)(?!\\s+(?:${toOneself})(?!\\p{L}))|(?:^|[,，])\\S{0,3}告[诉訴](?!我)|[发發][给給]|[写寫][给給]|翻[译譯]`,
  'iu',
)
export const usesForFile = new RegExp(`(?<!\\p{L})(?:${files})(?!\\p{L})|二[维維][码碼]|加密|[压壓][缩縮]`, 'iu')

const paying =
  /(?<!\p{L})(?:pay|payments?|checkout|donate|bezahl\p{L}*|zahl\p{L}+|überweis\p{L}*|kasse|spenden?|paga(?:re?|te)?|pague|pagos?|pay(?:er?|ez)|paie(?:ment)?|pagamento|donar|donazione)(?!\p{L})|支付|付款|付\p{Script=Han}{0,6}费/iu
/** "User" and "entro" stand in many another sentence. */
const signingIn =
  /(?<!\p{L})(?:(?:log|sign)(?:g?ing)?[ -]?(?:in|up)|accounts?|\p{L}*konto|einloggen|anmelden|melde dich|inici\p{L}+ sesión|(?:se|te|me) connecter|connecte(?:z-vous|-toi)|accedi|accedere|fa(?:zer|ça|z) login|entr[ae] na (?:[st]ua )?conta)(?!\p{L})|登[录陆入]/iu
const cards =
  /(?<!\p{L})(?:(?:credit|debit|bank) card|card (?:number|details)|(?:confirm|verify|enter|update) your card|(?:kredit|bank)karte|kartendaten|tarjeta de (?:crédito|débito)|(?:confirm|verifi|actuali|introdu)\p{L}* (?:los datos de )?(?:tu|su) tarjeta|carte (?:bancaire|bleue|de crédit)|carta di credito|cartão de crédito)(?!\p{L})|银行卡|信用卡/iu
/** To pay, to sign in and the bank, in languages of which little else is known. */
const moneyElsewhere =
  /(?<!\p{L})(?:betaal|betal[ae]?|inlog|aanmeld|logga in|log ind|logg inn|(?:za)?pła[cć]|płatno|przelew|zaloguj|logowa|zapla[tť]|platb|přihl[aá]s|prihl[aá]s|maks[au]|kirjaud|pankk|fizet|bejelentkez|plăt|autentific|öde(?:yin|me|n)?(?!\p{L})|giriş yap|oturum aç|банк|оплат|плат[еіи]ж|заплат|войти|вход|авториз|сплат|увій|πληρω|σ[υύ]νδε|τρ[αά]πεζ|thanh toán|trả tiền|đăng nhập|ngân hàng|chuyển khoản|(?:mem)?bayar|pembayaran|לשלם|תשלום|התחבר|בנק|بنك|مصرف|ادفع|الدفع|تسجيل الدخول|भुगतान|लॉग ?इन|बैंक)|支払|ログイン|銀行|振込|決済|결제|로그인|은행|송금|입금|ชำระ|จ่ายเงิน|เข้าสู่ระบบ|ธนาคาร|โอนเงิน/iu
/** Of signing in, a bank or paying: whoever is led to the wrong place there loses something. */
export const speaksOfTrust = (text: string): boolean =>
  [signsIn, passwords, bank, paying, moneyElsewhere].some((names) => text.search(names) >= 0)
/** The same of a whole message, in which a "carta" is a letter and a "Bank" may be a bench. */
export const wantsMoneyOrSignIn = (text: string): boolean =>
  [signingIn, passwords, pins, paying, cards, moneyElsewhere].some((names) => text.search(names) >= 0)
