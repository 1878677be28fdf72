/*
 * Recognises plain orders to keep an idea, a goal or a tracked item by patterns alone, and returns
 * them in the form in which an understood message is passed on. The three are tried in that order,
 * and the first that fits wins. Whatever is a question, points back at something said earlier or
 * fits no pattern gives null, which leaves the message to be read in another way.
 */
import { pointsBack } from '#rules/asks/pointing'
import { metricNamed } from '#rules/records/measures'
import { begunLarge, oneLine } from '#rules/text'
import { dayAheadIn } from '#understand/days-ahead'
import type { Understanding } from '#wishes/intents'

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

/** "I want to learn Danish by June, make it a goal": whoever has one slow model waits a minute for it to be read. */
const goals = [
  /^(?:(?:please|bitte)[\s,]+)?(?:new goal|my new goal|(?:add|create|set) a (?:new )?goal|goal|ziel|neues ziel|mein neues ziel|nueva meta|nuevo objetivo|nouvel objectif|新目标|新目標)\s*[:：]\s*(\S.{2,200})$/iu,
  /^(\S.{5,200}?)[\s,.;:–—-]+(?:please |bitte )?(?:make (?:it|that|this) (?:a|my) goal|save (?:it|that|this) as a goal|mach(?:e)? (?:das|es) zu (?:einem|meinem) ziel|speicher[en]? (?:das|es) als ziel|haz(?:lo)? (?:de eso )?(?:un objetivo|una meta)|fais-en un objectif)$/iu,
  /^(\S.{2,100}?)[\s,，。]*(?:设为目标|定为目标|作为目标)$/u,
]
/** What stands before the goal itself. */
const wanting =
  /^(?:i (?:want|would like|plan|need|have) to|i['’]d like to|i will|i['’]ll|my goal is to|ich (?:will|möchte|würde gerne?|muss)|quiero|me gustaría|je veux|je voudrais|我(?:想要?|要|打算))\s*/iu

const ideas =
  /^(?:(?:please|bitte)[\s,]+)?(?:(?:new )?idea|save (?:this|it) as an idea|save (?:this|my) idea|(?:neue )?idee|merk dir (?:die|diese) idee|nueva idea|(?:nouvelle )?idée|新?想法|新点子)\s*[:：]\s*(\S[\s\S]{2,9999})$/iu

const track =
  /^(?:(?:please|bitte)[\s,]+)?(?:track|keep track of|verfolge?|behalte?)\s+(?:my |the |mein(?:e[nr]?)? |den |die |das )?(\S.{2,150}?)(?:\s+im (?:blick|auge))?$/iu
/**
 * The lookarounds stand for word boundaries, since \b would take "ä" or "í" for the end of a word.
 * The first type that fits is used, so a reservation goes before a delivery.
 */
const types = {
  reservation:
    /(?<!\p{L})(?:flight|flights|hotel|reservation|booking|train|table|appointment|flug|buchung|reservierung|zug|tisch|termin|vuelo|reserva|vol)(?!\p{L})/iu,
  delivery:
    /(?<!\p{L})(?:parcel|package|delivery|shipment|paket|päckchen|lieferung|sendung|paquete|envío|colis)(?!\p{L})/iu,
} as const
/** These are watched or counted, which is something else. */
const other =
  /(?<!\p{L})(?:price|prices|stock|stocks|page|website|site|news|score|changes|calories|mood|habits?|spending|expenses|time|hours|preis|preise|aktie|seite|nachrichten|kalorien|ausgaben)(?!\p{L})|https?:/iu

/** Null for whatever leaves a doubt. */
export function keepTurn(message: string): Wish | null {
  // The patterns for tracking and goals are tied to the end of the text, so closing full stops
  // have to go first, and curly apostrophes become straight ones.
  const text = message
    .trim()
    .replaceAll('’', "'")
    .replace(/[\s.!。！]+$/, '')
  if (/[?？]/.test(text)) return null
  // Ideas are read from the text with its line breaks, since they may be long. Goals and tracked
  // items are read from a single line.
  const idea = ideas.exec(text)?.[1]
  if (idea) return { intent: 'idea_action', idea105: { action: 'create', text: begunLarge(idea) } }
  const line = oneLine(text)
  const goal = goals.map((pattern) => pattern.exec(line)?.[1]).find(Boolean)
  const title = goal && begunLarge(goal.replace(wanting, '').trim())
  if (title && !pointsBack(title)) return { intent: 'goal_action', goal104: { action: 'create', goal: title } }
  const item = track.exec(line)?.[1]
  if (!item || pointsBack(item) || other.test(item) || metricNamed(item)) return null
  const type = Object.entries(types).find(([, words]) => words.test(item))?.[0]
  // An empty date means that no coming day was found. An item without a known type needs a day, or
  // "Track" could mean nearly anything: "Track down the bug in this code" has neither and gives
  // null.
  const isDated = dayAheadIn(item).date !== ''
  return type || isDated
    ? { intent: 'tracked_action', tracked104: { action: 'create', item: begunLarge(item), ...(type && { type }) } }
    : null
}
