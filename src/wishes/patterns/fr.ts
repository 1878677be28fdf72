import type { Patterns } from '#wishes/patterns'

export const fr: Patterns = {
  passwords: /mots de passe/u,
  password: /mot de passe/u,
  digits: /chiffres?/u,
  letters: /lettres/u,
  signs: /caractères/u,
  capitals: /majuscules/u,
  smallLetters: /minuscules/u,
  symbols: /symboles?/u,
  long: /de long/u,
  lengthOf: /longueur(?: de|:)?/u,
  without: /sans/u,
  only: /seulement/u,

  begs: /s'il te plaît|s'il vous plaît/u,
  loudly: /à voix haute|à haute voix/u,
  andReadIt: /,? et (?:lis|dis)-le(?:-moi)?(?: (?:à voix haute|à haute voix))?/u,
  sayIt: /dis-le(?:-moi)? (?:à voix haute|à haute voix)/u,
  spokenReminder: /rappel (?:vocal|parlé)/u,
  speaks: /lire|dire|chanter/u,
  toDo: /de|que/u,
  chat: /chat|discussion/u,
  inMy: /dans (?:le |la |mon |ma )?/u,
  doneThere: /écri\p{L}*|répond\p{L}*|demand\p{L}*/u,
}
