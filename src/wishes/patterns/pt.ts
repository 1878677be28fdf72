import type { Patterns } from '#wishes/patterns'

export const pt: Patterns = {
  passwords: /senhas/u,
  password: /senha/u,
  digits: /números?|dígitos?/u,
  letters: /letras/u,
  signs: /caracteres/u,
  capitals: /maiúsculas/u,
  smallLetters: /minúsculas/u,
  symbols: /símbolos?/u,
  couple: /um par de/u,
  without: /sem/u,
  only: /só/u,

  begs: /por favor/u,
  loudly: /em voz alta/u,
  andReadIt: /,? e (?:leia|lê|fala|fale|diga)(?: isso)? (?:em voz alta|para mim)/u,
  sayIt: /diga(?:-me)?(?: isso)? em voz alta/u,
  spokenReminder: /lembrete (?:falado|de voz)/u,
  speaks: /ler|cantar/u,
  toDo: /de|que/u,
  chat: /chat|conversa/u,
  inMy: /n[oa] (?:meu |minha )?/u,
  doneThere: /escrev\p{L}*|pergunt\p{L}*/u,
}
