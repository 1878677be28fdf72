import type { Patterns } from '#wishes/patterns'

export const es: Patterns = {
  passwords: /contraseñas/u,
  password: /contraseña/u,
  digits: /números?|dígitos?|cifras?/u,
  letters: /letras/u,
  signs: /caracteres/u,
  capitals: /mayúsculas/u,
  smallLetters: /minúsculas/u,
  symbols: /s[ií]mbolos?/u,
  long: /largo|de largo/u,
  lengthOf: /longitud(?: de|:)?/u,
  couple: /un par de/u,
  without: /sin/u,
  only: /s[oó]lo/u,

  begs: /por favor/u,
  loudly: /en voz alta/u,
  andReadIt: /,? y (?:léemelo|léelo|dímelo|dilo)(?: en voz alta)?/u,
  sayIt: /(?:dímelo|dilo) en voz alta/u,
  spokenReminder: /recordatorio (?:hablado|de voz)/u,
  speaks: /leer?|lea|cantar/u,
  toDo: /de|que/u,
  chat: /chat|conversación/u,
  inMy: /en (?:el |la |mi )?/u,
  doneThere: /escrib\p{L}*|pregunt\p{L}*/u,
}
