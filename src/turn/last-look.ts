import { knownAddresses } from '#chats/known-addresses'
import { knownLinksIn } from '#chats/messages/known-links'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { inFence } from '#rules/answers/fences'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import { once } from '#rules/worked-out-once'
import type { AnsweringTurn } from '#talk/turn-record'
import { tellKnownOfFiles } from '#turn/known-of-files'
import { tellSecret } from '#turn/orders/beside-answer'
import { tellForeignCommand } from '#turn/others/commands-of-others'
import { mayTellOfOthers, tellHadRead } from '#turn/others/had-read'
import { offerOwnPassword } from '#turn/others/password-suggested'
import { tellOtherwise } from '#turn/others/said-otherwise'
import { tellByRecord } from '#turn/others/told-by-record'
import { tellUnseen } from '#turn/others/unseen-in-files'
import { tellWhence, tellWriter } from '#turn/others/where-data-is-from'
import { tellReadInPart } from '#turn/read-in-part'

/** Each only adds a line below the answer, or a button. */
const looks: Readonly<Record<string, (turn: AnsweringTurn, reply: string) => void>> = {
  'a password that others may know': offerOwnPassword,
  'a secret that it asks for': tellSecret,
  'commands that bring in what strangers have named': tellForeignCommand,
  'words of a file that nobody sees': tellUnseen,
  'what the app has found out about the files': tellKnownOfFiles,
  'a message that was too long to be read': tellReadInPart,
  'what the app itself knows of it': tellByRecord,
  'where numbers and accounts are from': tellWhence,
  'who has written what is asked about': tellWriter,
  'who else had a say': tellHadRead,
  'what the user has said otherwise': tellOtherwise,
}

/**
 * Every answer of a turn passes here right before it stands in its chat: a model may have written it anew after all checks, as an invoice with a
 * cell that can't be worked out, or only half of it.
 */
export function lookLast(turn: AnsweringTurn): void {
  const { answer } = turn
  if (!answer.content || answer.failure) return
  const reply = textOf(answer)
  for (const [name, look] of Object.entries(looks)) guard(`Last look: ${name}`, () => look(turn, reply), undefined)
  Object.assign(answer, linksIn(turn, answer.content))
}

/** Without what the app has put around it, and with what now stands in a file. */
function textOf({ content, bareText = content, textArtifact159: file }: Message): string {
  return file ? `${bareText}\n\n${inFence(file.text, file.ext)}` : bareText
}

type Links = Pick<Message, 'knownLinks' | 'quotedLinks'>

/** While it is being written, too: a slow model leaves time enough to press "Your bank". Each new word leaves the links as they were. */
export function linksMeanwhile(turn: AnsweringTurn): (piece: string) => Links {
  let seen = ''
  let links: Links = {}
  let addresses = addressesFor(turn)
  let length = turn.toolContext.length
  return (piece) => {
    // All that was said and read is gone through once, and again only where more was read.
    if (turn.toolContext.length !== length) addresses = addressesFor(turn)
    length = turn.toolContext.length
    const now = [turn.toolContext.length, ...(piece.match(/\[[^\]\n]*\]\([^)\n]*\)/g) ?? [])].join('\n')
    if (now !== seen) links = linksIn(turn, piece, addresses)
    seen = now
    return links
  }
}

/** Few answers hold an address, and only for these all that was said and read is gone through. */
const addressesFor = ({ toolContext, fileContext, chat, answer }: AnsweringTurn) => ({
  read: once(() => addressesIn([toolContext, fileContext].join('\n')).map(plainAddress)),
  known: once(() => knownAddresses([...chat.messages, answer], [toolContext, fileContext])),
})

function linksIn(turn: AnsweringTurn, text: string, { read, known } = addressesFor(turn)): Links {
  const quotedLinks = addressesIn(text).filter((url) => read().includes(plainAddress(url)))
  return {
    ...(quotedLinks.length > 0 && { quotedLinks }),
    ...(mayTellOfOthers(turn) && { knownLinks: knownLinksIn(text, turn.chat, known) }),
  }
}
