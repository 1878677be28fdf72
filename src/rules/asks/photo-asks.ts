import { withoutPhotosNamed } from '#rules/asks/photos-named'
import { anyOf } from '#rules/phrases'
import { oneLine, textOf } from '#rules/text'

/** What becomes of a picture. Turns go clockwise. */
export interface PhotoChange {
  gray: boolean
  square: boolean
  turn: 0 | 90 | 180 | 270
  smaller: boolean
  /** Of its size: without it, what is to be smaller is halved. */
  scale?: number
  /** Without the place, the time and the camera, which stand unseen in its file. */
  isBare?: true
  /** In pixels, once it was turned. */
  width?: number
  height?: number
  /** It begins with the photo as it was earlier. Without any other change, that is what is wanted. */
  from?: PhotoState
}

/** As it came, as it was before the last change, or before it lost its colours. */
export type PhotoState = 'original' | 'before' | 'colour'

/** Whether a picture stays as it is, but for the state that it begins with. */
export const changesNothing = ({ gray, square, turn, smaller, isBare, width, height }: PhotoChange): boolean =>
  !(gray || square || turn || smaller || isBare || width || height)

export interface PhotoAsk {
  change: PhotoChange
  /** The order speaks of a picture. "It" may be anything that was just talked about. */
  namesPicture: boolean
}

const effects = {
  gray: /\bblack ?(?:and|&|n|-)? ?white\b|\bb ?& ?w\b|\bgr[ae]y ?scale\b|\bmonochrome\b|\bschwarz[- ]?(?:und[- ])?weiss(?:e[mnrs]?)?\b|\bgraustufen\b|\bblanco y negro\b|\bescala de grises\b|\bnoir et blanc\b|\bniveaux de gris\b|\bbianco e nero\b|\bpreto e branco\b|黑白[色的]?|灰度图?/g,
  square:
    /\bsquare(?: format| shape)?\b|\bquadrat(?:isch(?:e[mnrs]?)?|[oa])?\b|\b[cq]uadrad[oa]\b|\bcarree?\b|正方形|方形/g,
  smaller:
    /\bsmaller\b|\bhalf (?:(?:the |its )?size|as (?:big|large))\b|\bshrink\b|\bkleiner\b|\bhalb so gross\b|\bverkleiner[en]?\b|\bmas pequen[oa]s?\b|\breduce(?:l[ao])?\b|\bplus petite?\b|\breduis\b|\bpiu piccol[ao]\b|\brimpicciolisci(?:l[ao])?\b|\bmenor\b|\bdiminu[ai]\b|缩小|[变弄改]小|小(?=一[点些])/g,
} as const

/** What a camera notes in its pictures. A place by itself may be any other. */
const traces = anyOf(
  `location data, location info, location information, location tag, location tags, gps, gps data, gps location, gps coordinates, geotag, geotags, geo data,
  geodata, exif, exif data, metadata, meta data, standortdaten, standortangabe, standortangaben, standortinformationen, ortsdaten, geodaten, gps-daten, gps daten,
  exif-daten, exif daten, metadaten, datos de ubicacion, datos de localizacion, datos gps, datos exif, metadatos, donnees de localisation, donnees gps,
  donnees exif, metadonnees, geolocalisation, dati di posizione, dati sulla posizione, dati gps, dati exif, metadati, dados de localizacao, dados gps, dados exif, metadados`,
  'gi',
)
const place = anyOf('location, standort, aufnahmeort, ubicacion, localisation, posizione, localizacao', 'gi')
const tracesInChinese = /(?:位置|定位|地理|gps|exif)(?:信息|数据|标签)|元数据/g
const takesOff = anyOf(
  `take, remove, strip, delete, erase, clear, wipe, get rid of, without, entferne, entfern, entfernen, losche, losch, loschen, nimm, weg, ohne, quita, quitale,
  quitar, elimina, eliminar, borra, borrar, saca, sin, supprime, supprimer, enleve, enlever, retire, efface, sans, togli, rimuovi, cancella, senza, tira, tire,
  remova, remove, apaga, apague, sem`,
  'gi',
)
const offInChinese = /删除|删掉|去掉|去除|移除|清除/g
const outOf = anyOf(
  'out, of, off, from, raus, heraus, aus, von, vom, den, dem, der, del, de, du, da, dalla, dal, di, do, as, os, les, des, i, gli, le, cette, questa, desta',
  'gi',
)

/** "Take the location data out of this photo", and the words that say more. */
function tracesIn(words: string, namesPicture: boolean): { isBare: boolean; rest: string } {
  const others = [traces, tracesInChinese, ...(namesPicture ? [place] : [])].reduce(
    (rest, pattern) => rest.replace(pattern, ' '),
    words,
  )
  const rest = others.replace(takesOff, ' ').replace(offInChinese, ' ')
  const isBare = others !== words && rest !== others
  return { isBare, rest: isBare ? rest.replace(outOf, ' ').replace(/[里中的]/g, ' ') : words }
}

const degrees = /\b(90|180|270) ?(?:°|degrees?\b|grad\b|grados\b|degres\b|gradi\b|graus\b|度)/g
const toLeft =
  /\bleft\b|\b(?:counter|anti) ?-?clockwise\b|\blinks\b|\bgegen den uhrzeigersinn\b|\bizquierda\b|\bgauche\b|\bsinistra\b|\besquerda\b|逆时针|左边?/g
const toRight =
  /\bright\b|\bclockwise\b|\brechts\b|\bim uhrzeigersinn\b|\bderecha\b|\bdroite\b|\bdestra\b|\bdireita\b|顺时针|右边?/g
const upsideDown =
  /\bupside down\b|\bauf den kopf\b|\bboca abajo\b|\ba l'envers\b|\bsottosopra\b|\bde cabeca para baixo\b|颠倒/g
/** "Turn it" by itself may mean anything. */
const rotates =
  /\brotate\b|\b(?:ge)?dreh(?:en?|t)?\b|\brotiere?\b|\b(?:gir|ruot|rot)a(?:l[ao]|[dt][ao])?\b|\bgire\b|\b(?:tourn|pivot)ee?\b|旋转/
/** "Rotate page 2": also what is no photo can be turned. */
export const asksToTurn = (text: string): boolean => {
  const asked = text.toLowerCase()
  return rotates.test(asked) || turns.test(asked)
}
const turns = /\bturn\b|\bstelle?\b|\bpon(?:l[ao])?\b|转/

const pictures = anyOf(
  'photo, photos, picture, pictures, image, images, pic, foto, fotos, bild, bilder, fotografia, imagen, imagenes',
  'gi',
)
const pictureFile = /[^\s"“„”]+\.(?:png|jpe?g|webp|gif|bmp|hei[cf])(?!\w)/g
const picturesInChinese = /照片|图片|相片|图像|图/g
const hasPicture = (words: string) => words.search(pictures) >= 0 || words.search(picturesInChinese) >= 0
const orders = anyOf(
  `make, turn, convert, change, crop, cut, trim, rotate, resize, scale, mach, mache, wandle, wandel, schneide, schneid, beschneide,
  drehe, dreh, drehen, machen, schneiden, rotiere, stelle, stell, haz, hazla, hazlo, pon, ponla, ponlo, pasa, pasala, pasalo, convierte, conviertela,
  conviertelo, recorta, recortala, recortalo, gira, girala, giralo, rota, rotala, rotalo`,
  'gi',
)
const between = anyOf(
  `it, this, that, them, these, those, the, my, a, an, one, into, in, to, as, by, and, then, now, also, bit, little, please, can,
  could, would, you, for, me, down, es, das, dies, dieses, diese, die, mein, meine, ein, einem, einen, auf, zu, zum, nach, um, und,
  dann, jetzt, auch, noch, etwas, bitte, kannst, konntest, du, mir, mal, zurecht, la, el, lo, las, los, esta, este, esto, esa, ese,
  mi, un, una, al, en, y, luego, ahora, poco, por favor, puedes, me, de, forma, formato`,
  'gi',
)
const chineseBetween =
  /[裁剪切](?:[剪切])?|旋转|转换?|[变改弄做]?成|[变改]|[请把将帮我给用它这那张个向往为一点些半下并再和吧吗能可以你]|然后/g

/** "Make a black and white photo" wants a new one, unless it says of what. */
const isNew = /\b(?:an?|ein|eine|una?) +(?:photo|picture|image|pic|foto|bild|imagen)\b|一[张个幅] *(?:照片|图片|图)/
const isGiven = /\b(?:it|this|that|the|my|these|them|es|das|dies|dieses|mein|la|esta|esto|mi|\w+l[ao])\b|[把将这那它]/

const longest = 160

/** An order for a picture whose words leave nothing open. Each of them must be known, or the order says more than this. */
export function photoAsk(text: string): PhotoAsk | null {
  const message = oneLine(textOf(text))
  if (!message || message.length > longest) return null
  const words = folded(withoutPhotosNamed(message)).replace(pictureFile, ' photo ')
  const { from, rest: others } = stateIn(words)
  const { isBare, rest: further } = tracesIn(others, hasPicture(others))
  let rest = further
  const take = (pattern: RegExp): string | undefined => {
    const [found] = rest.match(pattern) ?? []
    rest = rest.replace(pattern, ' ')
    return found
  }
  const gray = Boolean(take(effects.gray))
  const square = Boolean(take(effects.square))
  const smaller = Boolean(take(effects.smaller))
  const turn = turnIn(words, take)
  if (turn === null || !(gray || square || smaller || turn || isBare || from)) return null
  if (isNew.test(rest) && !isGiven.test(rest)) return null
  const namesPicture = [take(pictures), take(picturesInChinese)].some(Boolean)
  const isOrder = [take(orders), take(chineseBetween)].some(Boolean) || smaller || isBare || from
  take(between)
  if (/[\p{L}\p{N}]/u.test(rest) || (!isOrder && (namesPicture || /[?？]/.test(words)))) return null
  return { change: { gray, square, turn, smaller, ...(isBare && { isBare }), ...(from && { from }) }, namesPicture }
}

/**
 * What a model has ordered, in the app's own terms and some more: "square, half as big". Each part has to name a change, or
 * the picture would come back without one of them.
 */
export function photoChangeTold(told: string): PhotoChange | null {
  const change: PhotoChange = { gray: false, square: false, turn: 0, smaller: false }
  for (const part of folded(oneLine(told)).split(betweenParts)) {
    const { from, rest } = stateTold(part)
    const found = changeIn(rest)
    if (!found && (!from || isMore(rest))) return null
    Object.assign(change, found, from && { from })
  }
  return change
}

/** "Make it smaller, but keep the original" goes on from the latest. */
const original =
  /(?<!\b(?:keep|leave|not|changing|behalte?|lass|nicht|conserva|deja|sin|garde|sans|tieni|senza|mantenha|sem)\b[^,.]{0,12})\boriginal(?:e[mnrs]?)?\b(?! (?:size|proportions?|aspect|width|height|grosse|format|tamano|taille))|\b(?:as it was|wie (?:es|sie) war|como estaba|comme avant|com'era prima|como estava)\b|原[图来](?:的样子)?/g
const colour =
  /\b(?:(?:full |original )?colou?rs?|farb(?:en?|ig(?:e[mnrs]?)?)|bunt|colores|couleurs?|colori|cores)\b|彩色|颜色/g
/** "I want the colours back". "Change the colours" wants others. */
const backTo = anyOf(
  `i, i'd, want, like, need, have, give, get, take, bring, put, show, restore, go, back, again, was, ich, will, mochte, hatte, gern, gerne, gib,
  hol, nimm, zeig, zeige, bring, wieder, zuruck, haben, her, quiero, dame, devuelve, devuelveme, devuelvele, toma, vuelve, vuelva, otra, vez, de nuevo, con, a,
  je veux, les, rends, remets, remets-moi, en, de, le, l', encore, reprends, retour, voglio, rivoglio, i, gli, ridammi, rimetti, riprendi, di nuovo, il, quero,
  as, os, o, devolva, volta, volte, pegue, de volta, novamente`,
  'gi',
)
const backInChinese = /我|要|想|恢复|还原|回|用|拿|重新|到/g
const isMore = (rest: string): boolean =>
  /[\p{L}\p{N}]/u.test(withoutGlue(rest.replace(backTo, ' ').replace(backInChinese, ' ').replace(pictures, ' ')))

/** "Put a hat on the dog in the original" begins with that, whoever does it. */
export const photoStart = (text: string): PhotoState | undefined =>
  folded(oneLine(textOf(text))).search(original) >= 0 ? 'original' : undefined

/** What an order begins with, and its words without that. */
function stateIn(words: string): { from?: PhotoState; rest: string } {
  const parts = words.split(betweenParts)
  const states = parts.map((part) => {
    const rest = part.replace(colour, ' ')
    const isColour =
      rest !== part && !/\b(?:change|ander[en]?|cambia)\b|换/.test(part) && !isMore(rest.replace(original, ' '))
    const from = isColour ? 'colour' : part.search(original) >= 0 ? 'original' : undefined
    const others = part.replace(original, ' ')
    return { from, rest: isColour || (from && !isMore(others)) ? '' : others } as const
  })
  const from = states.find((state) => state.from)?.from
  return from ? { from, rest: states.map(({ rest }) => rest).join(' ') } : { rest: words }
}

const takesBack =
  /\b(?:undo(?:ne)?|revert(?:ed)?|remove[ds]?|without|no longer|not|ruckgangig|nicht mehr|ohne|zurucknehmen|deshacer|deshaz|quitar?|sin|annuler?|enlever?|sans|annullare?|senza|desfazer|sem)\b|撤销|去掉/

/** A model may also tell it as "undo the black and white". */
function stateTold(part: string): { from?: PhotoState; rest: string } {
  if (!takesBack.test(part)) return stateIn(part)
  const rest = part.replace(takesBack, ' ')
  if (rest.search(effects.gray) >= 0) return { from: 'colour', rest: '' }
  return isMore(rest.replace(/\b(?:last|latest|change|letzte|anderung|ultimo|cambio)\b/g, ' ')) && !changeIn(rest)
    ? { rest: part }
    : { from: 'before', rest: '' }
}

/** "Black and white" is one thing. */
const betweenParts =
  /\s*[,;+，、]\s*|\s(?:and|then|und|dann|y|luego|et|puis|e|poi|depois)\s(?!white|weiss|negro|blanc|nero|branco)/

function changeIn(part: string): Partial<PhotoChange> | null {
  // It is told this word, and may give it back without a side.
  const order = part.replace(/^\W*turned\W*$/, 'rotate').replace(/\b(turn|rotate)e?d\b/, '$1')
  const turn = turnIn(order, (pattern) => order.match(pattern)?.[0])
  const found = {
    ...(part.search(effects.gray) >= 0 && { gray: true }),
    ...(part.search(effects.square) >= 0 && { square: true }),
    ...(part.search(effects.smaller) >= 0 && { smaller: true }),
    ...(tracesIn(part, true).isBare && { isBare: true as const }),
    ...sizeIn(part),
    ...(turn && { turn }),
  }
  return Object.keys(found).length > 0 ? found : null
}

/** "800 px wide", "1200 x 1200", "30% smaller", "to 30%" */
function sizeIn(part: string): Partial<PhotoChange> {
  const [, across, down] = /(?<!\d)(\d{2,4})(?: ?px)? ?[x×] ?(\d{2,4})(?!\d)/.exec(part) ?? []
  if (across) return { width: Number(across), ...(across === down && { square: true }) }
  // "20% brighter", "a border of 10 px"
  if (isForEditor(part)) return {}
  const [, pixels] = /(?<!\d)(\d{2,4}) ?(?:px|pixels?|pixeles|像素)(?![a-z])/.exec(part) ?? []
  if (pixels) return { [upwards.test(part) ? 'height' : 'width']: Number(pixels) }
  const [, to, percent] = /(\b(?:to|auf|al?|para|zu) )?(?<!\d)([1-9]\d?) ?(?:%|percent|prozent)/.exec(part) ?? []
  const isSmaller = part.search(effects.smaller) >= 0
  // "20% larger" and "the man 20% taller" are none of it.
  if (!percent || !(to || isSmaller || ofSize.test(part))) return {}
  const isLess = !to && isSmaller
  return { smaller: true, scale: (isLess ? 100 - Number(percent) : Number(percent)) / 100 }
}

const ofSize = /\b(?:(?:re)?siz|scal|grosse|tamano|taille|dimension|tamanho)|大小/
const upwards = /\b(?:high|tall|height|hoch|hohe|alt[oa]|altura|haute?|hauteur|altezza)\b|高/

/** What is better done by eye, and the editor by its name. */
const byHand =
  /^(?:(?:please|can you|could you|i want to|i'd like to|let me|bitte|kannst du|ich mochte|ich will|por favor|puedes|quiero|请|帮我|我想)[\s,]*)*(?:(?:edit|crop|retouch|brighten|blur|adjust|bearbeite|beschneide|retuschiere|edita|editar|recorta|recortar|retoca|retocar)\s+(?:(?:the|this|that|my|das|dieses|mein|la|esta|mi)\s+)?(?:photo|picture|image|pic|foto|bild|imagen)|(?:das|dieses|mein)\s+(?:foto|bild)\s+(?:bearbeiten|zuschneiden)|open (?:the|this \w+ in the) (?:photo|picture|image) editor|offne den (?:foto|bild)editor|abre el editor de (?:fotos|imagenes)|(?:编辑|裁剪|修改)(?:这张|这个|一下)?(?:照片|图片)|打开(?:照片|图片)编辑器)(?:\s+(?:by hand|please|bitte|por favor))?[\s.!?。！？]*$/i

/** An order for the editor, without a word of what is to change. */
export function wantsPhotoEditor(text: string): boolean {
  const message = oneLine(textOf(text))
  if (!message || message.length > longest) return false
  const words = folded(message)
  if (byHand.test(words)) return true
  const rest = words.replace(byEye, ' ')
  const others = [pictures, picturesInChinese].reduce((left, pattern) => left.replace(pattern, ' '), rest)
  const isOrder = rest !== words && others !== rest
  return isOrder && !/[\p{L}\p{N}]/u.test(withoutGlue(others)) && withoutOrders(others) !== others
}

/** Whether it is for the editor, as far as its words tell: that has sliders for light and colours, a circle and a border. */
export function isForEditor(told: string): boolean {
  const words = folded(oneLine(told))
  return byHand.test(words) || words.search(byEye) >= 0 || inEditor.test(words)
}

const inEditor =
  /\b(?:by hand|von hand|a mano|a la main|manual\w*|editor\w*|crop\w*|zuschneid\w*|recort\w*|recadr\w*|ritagli\w*|blur\w*|flou\w*|sfocat\w*|desfocad\w*|contraste?|kontrast|contrasto|brightness|helligkeit|brillo|luminosit\w*|brilho|exposure|belichtung|colou?rs|farben|colores|couleurs|colori|cores|invert\w*|border|frame|rahmen|marco|cadre|cornice|moldura|circle|kreis|circulo|cercle|cerchio)\b|^\W*(?:edit|bearbeiten?|editar?|modifier|modificare?|编辑|修改)?\W*$|手动|亮度|对比度|边框|圆形/

/** How much of it is wanted only the user can see. */
const byEye =
  /\b(?:brighter|darker|lighter|sepia|blurry|blurred|round|more contrast|heller|dunkler|unscharf|rund|mehr kontrast|mas (?:clar|oscur|brillante)[ao]?|borros[ao]|redond[ao]|mas contraste|plus (?:claire?|sombre|lumineuse)|piu (?:chiar|scur|luminos)[ao]|mais (?:clar|escur)[ao])\b|[更调变]?[亮暗]|模糊/g
const withoutOrders = (text: string) => text.replace(orders, ' ').replace(chineseBetween, ' ')
const withoutGlue = (text: string) => withoutOrders(text).replace(between, ' ')

const folded = (text: string): string =>
  text.normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC').toLowerCase().replaceAll('ß', 'ss')

/** Null for a side without a turn to it. */
function turnIn(words: string, take: (pattern: RegExp) => string | undefined): PhotoChange['turn'] | null {
  const amount = Number.parseInt(take(degrees) ?? '', 10) || 0
  const isOver = take(upsideDown)
  const isLeft = take(toLeft)
  const isRight = take(toRight)
  const hasSide = Boolean(isOver || isLeft || isRight || amount)
  if (!rotates.test(words) && !(hasSide && turns.test(words))) return hasSide ? null : 0
  if (isLeft && isRight) return null
  if (isOver) return 180
  const clockwise = amount || 90
  return (isLeft ? 360 - clockwise : clockwise) as PhotoChange['turn']
}
