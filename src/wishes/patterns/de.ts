import type { Patterns } from '#wishes/patterns'

export const de: Patterns = {
  passwords: /passwörter|kennwörter/u,
  password: /passwort|kennwort/u,
  digits: /zahlen|ziffern?/u,
  places: /stellen|stellige[nrs]?|stellig/u,
  ofDigits: /stellige[nrs]?/u,
  letters: /buchstaben/u,
  signs: /zeichen/u,
  capitals: /großbuchstaben/u,
  smallLetters: /kleinbuchstaben/u,
  symbols: /sonderzeichen/u,
  random: /zufällige[nrs]?/u,
  long: /lang/u,
  lengthOf: /länge(?: von|:)?/u,
  without: /ohne|keine?/u,
  only: /nur|aus/u,

  begs: /bitte/u,
  loudly: /laut/u,
  spoken: /gesprochen/u,
  andReadIt:
    /,? und (?:lass|lasse) (?:es|das|sie)(?: mir)?(?: laut)? vorlesen|(?:,|,? und) (?:bitte )?(?:lies|sag|sprich)(?: es| das| sie)?(?: mir)?(?: bitte)? (?:laut vor|laut|vor)|(?:,|,? und) (?:es |das )?(?:mir )?(?:bitte )?(?:laut )?vorlesen/u,
  sayIt: /(?:bitte )?(?:sag|lies|sprich) (?:es|das)(?: mir)? laut/u,
  spokenReminder: /gesprochene erinnerung/u,
  speaks: /\p{L}*les(?:en|e|t)|sing\p{L}*|sag\p{L}*|sprech\p{L}*|üben/u,
  toDo: /an|ans|daran/u,
  chat: /chat|gespräch|unterhaltung/u,
  inMy: /(?:im|in de[rn]|in meine[mnr]) /u,
  called: /namens/u,
  doneThere: /schreib\p{L}*|antwort\p{L}*|frag\p{L}*|schau\p{L}*/u,
}
