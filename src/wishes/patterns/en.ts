/** How people who speak English say what belongs to an order. No border stands here: whoever builds a pattern of it sets them. */
export const en = {
  // How a new password is to be
  passwords: /passwords|passphrases|pins|codes/u,
  password: /password|passphrase|pin|code/u,
  pins: /pins?|pin-?codes?/u,
  digits: /digits?|numbers?/u,
  places: /digits?/u,
  ofDigits: /digit/u,
  letters: /letters?/u,
  signs: /characters?|chars?|signs?/u,
  capitals: /capitals?|capital letters?|upper-?case/u,
  smallLetters: /lower-?case|small letters?/u,
  symbols: /symbols?|special characters?|special/u,
  random: /random/u,
  long: /long/u,
  lengthOf: /length(?: of|:)?/u,
  couple: /(?:a )?couple of|a pair of/u,
  without: /without|no/u,
  only: /only|just/u,

  // How a reminder is to come
  begs: /please/u,
  loudly: /out loud|aloud/u,
  spoken: /spoken|(?:said|read|spoken) (?:out loud|aloud)/u,
  andReadIt:
    /(?:,|,? and) (?:please )?(?:read|say|speak) (?:it|that|this) (?:out to me|out|to me|(?:to me )?(?:out loud|aloud))|,? and (?:please )?(?:have|get) (?:it|that|this) (?:read|said|spoken)(?: out| to me)?(?: (?:out loud|aloud))?/u,
  sayIt: /(?:please )?(?:say|speak|read) (?:it|that|this) (?:out loud|aloud)/u,
  spokenReminder: /(?:spoken|voice) reminder/u,
  speaks: /read|say|sing|speak|practi[sc]e|recite/u,
  toDo: /to|about/u,
  chat: /chat|conversation/u,
  inMy: /(?:and )?(?:in|into) (?:the |my )?/u,
  called: /called|named/u,
  doneThere: /post|write|ask|answer|reply|talk|look/u,
}
