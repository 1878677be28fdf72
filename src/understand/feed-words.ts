/*
 * Turns a message into a stop, start or show action for the feed by patterns alone, or gives null.
 * The text is first stripped of polite words and outer punctuation, then compared as a whole, so
 * one extra clause is enough to make it no order. Short refusals that don't name the feed count
 * only if the chat's latest assistant message carries ofFeed.
 */
import type { Chat } from '#core/records'
import { listed } from '#rules/phrases'
import type { Understanding } from '#wishes/intents'

/** What leaves no doubt is done at once: nobody waits for a model to have the Feed stopped. */

type Wish = Pick<Understanding, 'intent' | 'feed104'>

/**
 * Holds bare alternatives, so each use has to wrap it in a group. A determiner is required, which
 * keeps "feed the cat" out.
 */
const name = '(?:the|my|your|this|vexora)\\s+feed|(?:den|meinen|der|mein)\\s+feed|(?:el|mi)\\s+feed|(?:le|mon)\\s+feed'
/**
 * The inner group makes both anchors hold for each alternative; without it, "Stop the feed from
 * scrolling in my app" would pass as a stop.
 */
const whole = (...patterns: string[]) => new RegExp(`^(?:${patterns.join('|')})$`, 'i')

/**
 * The keys are themselves the actions returned, tried in this order until one matches.
 */
const orders = {
  stop: whole(
    `(?:stop|end|disable|deactivate|turn off|switch off|shut off|pause)\\s+(?:${name})(?:\\s+(?:for good|notes))?`,
    `(?:turn|switch|shut)\\s+(?:${name})\\s+off`,
    `(?:stopp?e?|beende|deaktiviere|pausiere)\\s+(?:${name})`,
    `(?:schalte?|mache?|stelle?)\\s+(?:${name})\\s+(?:aus|ab)`,
    `(?:para|detén|desactiva|apaga|quita)\\s+(?:${name})`,
    `(?:arrête|désactive|coupe)\\s+(?:${name})`,
    '(?:请)?(?:关闭|关掉|停止|停掉)(?:我的|这个)?\\s*feed',
  ),
  start: whole(
    `(?:start|enable|activate|turn on|switch on|resume)\\s+(?:${name})(?:\\s+again)?`,
    `(?:turn|switch)\\s+(?:${name})\\s+(?:back\\s+)?on(?:\\s+again)?`,
    `(?:starte?|aktiviere)\\s+(?:${name})(?:\\s+wieder)?`,
    `(?:schalte?|mache?|stelle?)\\s+(?:${name})\\s+(?:wieder\\s+)?(?:ein|an)`,
    `(?:activa|enciende|reactiva)\\s+(?:${name})`,
    `(?:active|réactive|rallume)\\s+(?:${name})`,
    '(?:请)?(?:开启|启用|恢复)(?:我的|这个)?\\s*feed',
  ),
  show: whole(
    `(?:(?:show|open|read)(?:\\s+me)?\\s+)?(?:my|the)\\s+feed`,
    `what(?:'s| is)\\s+(?:new\\s+)?(?:in|on)\\s+(?:my|the)\\s+feed`,
    `(?:zeige?(?:\\s+mir)?\\s+)?(?:mein(?:en)?|den)\\s+feed`,
    `was\\s+(?:gibt(?:'s|\\s+es)|ist|steht)\\s+(?:neues?\\s+)?(?:in|im)\\s*(?:meinem\\s+)?feed`,
    `(?:muéstrame|muestra|abre)\\s+(?:mi|el)\\s+feed|mi\\s+feed`,
    `(?:montre(?:-moi)?|ouvre)\\s+(?:mon|le)\\s+feed|mon\\s+feed`,
    '(?:看看|显示|打开)?我的\\s*feed',
  ),
} satisfies Partial<Record<NonNullable<NonNullable<Wish['feed104']>['action']>, RegExp>>

const enough = new Set(
  listed(
    `stop, stop it, stop this, stop that, stop these, stop that please, stop doing that, stop asking, stop asking me, stop sending these,
    no more of this, no more of these, no more of that, hör auf, hör auf damit, hör damit auf, lass das, schluss damit, nicht mehr,
    para, para ya, basta, deja de preguntar, no más, no quiero más, arrête, arrête ça, ça suffit, 停, 停止, 别再问了, 别再发了, 不要了`,
  ),
)

export function feedTurn(text: string, { messages }: Chat): Wish | null {
  // Order matters: the comma in "Desactiva el feed, por favor" outlives the removal of "por favor"
  // and goes with the space behind it in the next step, which leaves "Desactiva el feed".
  const said = text
    .replaceAll('’', "'")
    .replace(/^[¿¡\s]+|[\s.!?。?!]+$/g, '')
    .replace(/,?(?<!\S)(?:please|bitte|por favor|s'il te plaît)(?!\w),?/gi, '')
    .replace(/,?\s+/g, ' ')
    .trim()
  // The phrases have to be listed in lower case to be found. User messages at the end are skipped,
  // and a later ordinary answer ends the feed's claim on a bare "stop".
  const isFull = enough.has(said.toLowerCase()) && messages.findLast(({ role }) => role === 'assistant')?.ofFeed
  const action = isFull
    ? 'stop'
    : (Object.keys(orders) as (keyof typeof orders)[]).find((one) => orders[one].test(said))
  return action ? { intent: 'feed_action', feed104: { action } } : null
}
