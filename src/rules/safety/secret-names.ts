import { anyOf } from '#rules/phrases'

/** What people call their secrets. */
export const secretNames: RegExp = anyOf(
  `password, passwords, passwd, pwd, pw, passcode, passphrase, pass code, pass phrase, pin, pin code, pincode, cvv, cvc, wifi key, wi-fi key,
  card number, api key, secret key, private key, access token, seed phrase, recovery phrase, passwort,
  kennwort, geheimzahl, geheimnummer, wlan-schlüssel, kartennummer, kreditkartennummer, contraseña, clave,
  código pin, mot de passe, numéro de carte, code pin, parola d'ordine, codice pin, numero di carta, senha,
  número do cartão`,
  'iu',
)
/** The names of secrets lead to words of their own: "a password manager", "the credit card bill". */
export const onlyNamed: RegExp =
  /^[\s-]*(?:managers?|reset|generator|list|app|hint|protect\S*|fields?|inputs?|forms?|hash\S*|required|verification|felder?|feld|campos?|champs?|campi|bill|debt|company|points?|manager|liste|rechnung|abrechnung)(?!\p{L})/iu
