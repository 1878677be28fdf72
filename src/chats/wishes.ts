import { tellingOf, tongueOf } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'
import { is, said, says } from '#wishes/said'
import type { Found, Wish } from '#wishes/wish'

/** The new name, as in "to Holiday" and "in Urlaub um": "Rename the chat window to …" is about something else. */
const isName = (name: string) =>
  name === '' || /^["“„«\p{Lu}\p{Script=Han}]/u.test(name) || is(said(name).pieces[0], 'onto', 'becomes', 'within')

/** "Delete all my chats" */
const isOfAll = (text: string) => says(text, 'chats', 'all')

const ofOne =
  'I can’t do that by talking. Press the three dots beside the chat’s name in the list of chats: there you can rename, pin, archive or delete it.'
const ofAll = 'I can’t do that by talking. You find “Clear all chats” at the end of Settings.'
const wayTo = phraseBook(`
${ofOne} | Das geht nicht über den Chat selbst. Drück in der Chatliste auf die drei Punkte neben seinem Namen: Dort kannst du ihn umbenennen, anheften, archivieren oder löschen. | Eso no puedo hacerlo desde aquí. Pulsa los tres puntos junto al nombre del chat en la lista: ahí puedes renombrarlo, fijarlo, archivarlo o borrarlo. | Je ne peux pas le faire d’ici. Appuie sur les trois points à côté du nom du chat dans la liste : tu peux l’y renommer, l’épingler, l’archiver ou le supprimer. | Da qui non posso farlo. Premi i tre puntini accanto al nome della chat nell’elenco: lì puoi rinominarla, fissarla, archiviarla o eliminarla. | Não consigo fazer isso daqui. Toque nos três pontos ao lado do nome da conversa na lista: lá você pode renomear, fixar, arquivar ou apagar. | 我不能在对话里这样做。在聊天列表中点击名称旁的三个点：在那里可以重命名、置顶、归档或删除。
${ofAll} | Das geht nicht über den Chat selbst. Ganz unten in Settings findest du „Clear all chats“. | Eso no puedo hacerlo desde aquí. Al final de Settings encuentras «Clear all chats». | Je ne peux pas le faire d’ici. Tu trouves « Clear all chats » tout en bas de Settings. | Da qui non posso farlo. Trovi «Clear all chats» in fondo a Settings. | Não consigo fazer isso daqui. No fim de Settings você encontra “Clear all chats”. | 我不能在对话里这样做。“Clear all chats”在 Settings 的最下面。
`)

export const wishes: Wish[] = [
  {
    name: 'chat',
    told: { way: 'rename, pin, archive or delete', which: 'this chat, or all chats' },
    signs: ['talk rename', 'talk pin', 'talk unpin', 'talk shelve', 'talk take', 'chats take', 'chats shelve'],
    sure: [
      ...['rename talk what?', 'take talk', 'pin talk', 'unpin talk', 'shelve talk', 'take chats', 'shelve chats'],
      ...['= talk take asks', '= talk rename asks', '= talk shelve asks', '= talk pin asks'],
    ],
    isSure: ({ what = '', place }, clause) =>
      isName(what) && (place === undefined || says(clause, 'take', 'rename', 'shelve', 'pin')),
    // It only tells the way, and nothing is lost.
    needsNoOrder: ({ place }) => place !== undefined,
    reads: ({ way }: Found) => way !== undefined,
    act({ which = '' }, { messages }) {
      const said = tellingOf('', messages)
      const asked = messages.findLast(({ role }) => role === 'user')?.content ?? ''
      return wayTo(tongueOf(said), isOfAll(`${which} ${asked}`) ? ofAll : ofOne)
    },
  },
]
