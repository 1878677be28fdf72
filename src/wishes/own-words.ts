/**
 * What somebody has said, given or kept here stands in no page of the web, and such words are not to leave the app unasked.
 */

const toApp = [
  String.raw`(?:i|we)(?:['’](?:ve|d))? (?:\p{L}+ ){0,2}(?:gave|given|told|sent|showed|shown|asked) you`,
  String.raw`we(?:['’](?:ve|d))? (?:\p{L}+ ){0,2}(?:talked|spoke|spoken|discussed)`,
  String.raw`ich (?:dir|ihnen) (?:\p{L}+ ){0,5}(?:gegeben|gesagt|geschickt|erzählt|geschrieben|genannt|gezeigt) hab`,
  String.raw`wir (?:\p{L}+ ){0,4}(?:gesprochen|besprochen|geredet)`,
  `que te (?:di|dije|conté|envié|pasé|mandé)|(?:de lo )?que hablamos|que je t['’]ai|dont (?:on|nous) (?:a|avons) parlé`,
  `che ti ho|di cui abbiamo parlato|que te (?:dei|disse|falei|mandei|enviei)|(?:de )?que falamos`,
].join('|')
const kept = [
  String.raw`(?:i|we)(?:['’](?:ve|d))? (?:(?:have|had|already|once|just|\p{L}+ly) ){0,2}(?:said|saved|kept|stored|wrote|written|noted|mentioned|complained|pasted|typed)`,
  String.raw`ich (?:\p{L}+ ){0,5}(?:gesagt|gespeichert|geschrieben|notiert|erwähnt) hab`,
  `que (?:yo )?(?:dije|guardé|escribí|anoté)|que j['’]ai (?:dit|écrit|noté|gardé|enregistré)|che ho (?:detto|scritto|salvato)|que (?:eu )?(?:disse|escrevi|guardei|salvei)`,
  `(?:everything|everywhere) for|überall|en todas partes|partout|ovunque|em todo lugar`,
].join('|')
const words = (forms: string) => new RegExp(String.raw`(?<!\p{L})(?:${forms})`, 'iu')
const [ofTalks, ofKept] = [words(toApp), words(kept)]
const ofTalksInChinese = /我(?:跟你|对你)?(?:告诉|给|发给)(?:过)?你|我们(?:说|聊|谈)过/u
const onWeb = /(?<!\p{L})(?:web|online|google|internet|netz|en ligne|en línea|rete)(?!\p{L})|网上/iu

/** "The phone number I gave you", "what we talked about" */
export const isOfTalks = (text: string): boolean =>
  !onWeb.test(text) && (ofTalks.test(text) || ofTalksInChinese.test(text))

/** Also "the recipe I saved", and "everywhere": it may be a note, a mail or a file as well. */
export const isOfOwnWords = (text: string): boolean => isOfTalks(text) || (!onWeb.test(text) && ofKept.test(text))
