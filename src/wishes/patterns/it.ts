import type { Patterns } from '#wishes/patterns'

export const it: Patterns = {
  digits: /numeri|cifre/u,
  letters: /lettere/u,
  signs: /caratteri/u,
  capitals: /maiuscole/u,
  smallLetters: /minuscole/u,
  symbols: /simboli/u,
  lengthOf: /lunghezza(?: di|:)?/u,
  couple: /un paio di/u,
  without: /senza/u,
  only: /solo/u,

  begs: /per favore/u,
  loudly: /ad alta voce/u,
  andReadIt: /,? e (?:leggimelo|leggilo|dimmelo|dillo)(?: ad alta voce)?/u,
  sayIt: /(?:dimmelo|dillo) ad alta voce/u,
  spokenReminder: /promemoria (?:vocale|parlato)/u,
  speaks: /leggere|cantare/u,
  toDo: /di|da/u,
  chat: /chat|conversazione/u,
  inMy: /nella (?:mia )?/u,
  doneThere: /scriv\p{L}*|chied\p{L}*/u,
}
