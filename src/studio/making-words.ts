import type { Chat, Message } from '#core/records'
import { latestTongue, tongueOf } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'

/** What stands in a chat while a picture or video is made, or in its place. */
const english = {
  picture: 'Making the picture…',
  video: 'Making the video…',
  waits: 'Waiting for the connection',
  cancel: 'Cancel',
  stopped: 'You have stopped this.',
  failed: 'It could not be made.',
  connect: 'Connect one',
  again: 'Try again',
}

const others: Readonly<Record<string, typeof english>> = {
  de: {
    picture: 'Das Bild entsteht…',
    video: 'Das Video entsteht…',
    waits: 'Wartet auf die Verbindung',
    cancel: 'Abbrechen',
    stopped: 'Du hast das angehalten.',
    failed: 'Das ließ sich nicht machen.',
    connect: 'Server verbinden',
    again: 'Noch einmal',
  },
  es: {
    picture: 'Creando la imagen…',
    video: 'Creando el vídeo…',
    waits: 'Esperando la conexión',
    cancel: 'Cancelar',
    stopped: 'Lo has detenido.',
    failed: 'No se ha podido crear.',
    connect: 'Conectar un servidor',
    again: 'Intentar de nuevo',
  },
  fr: {
    picture: 'Création de l’image…',
    video: 'Création de la vidéo…',
    waits: 'En attente de la connexion',
    cancel: 'Annuler',
    stopped: 'Tu as arrêté la création.',
    failed: 'La création n’a pas abouti.',
    connect: 'Connecter un serveur',
    again: 'Réessayer',
  },
  it: {
    picture: 'Creo l’immagine…',
    video: 'Creo il video…',
    waits: 'In attesa della connessione',
    cancel: 'Annulla',
    stopped: 'L’hai fermato.',
    failed: 'Non è stato possibile crearlo.',
    connect: 'Collega un server',
    again: 'Riprova',
  },
  pt: {
    picture: 'Criando a imagem…',
    video: 'Criando o vídeo…',
    waits: 'Aguardando a conexão',
    cancel: 'Cancelar',
    stopped: 'Você parou isto.',
    failed: 'Não foi possível criar.',
    connect: 'Conectar um servidor',
    again: 'Tentar de novo',
  },
  zh: {
    picture: '正在生成图片…',
    video: '正在生成视频…',
    waits: '正在等待连接',
    cancel: '取消',
    stopped: '你已停止。',
    failed: '没能生成。',
    connect: '连接服务器',
    again: '重试',
  },
}

/**
 * The language of an order. "Mach ein Bild von einem Fuchs" tells it, and "einem Fuchs", which is left to be made, doesn't.
 */
export function tongueOfOrder(prompt: string, chat?: Pick<Chat, 'messages'> | null, message?: Message): string {
  const messages = chat?.messages ?? []
  const place = message ? messages.indexOf(message) : -1
  return latestTongue(place < 0 ? messages : messages.slice(0, place)) ?? tongueOf(prompt)
}

export const makingWords = (tongue: string): typeof english => others[tongue] ?? english

/** Why nothing was made, with the time at its end. What a server itself has said stays as it is. */
export function whyInWords(tongue: string, reason: string): string {
  const [, text = reason, time = ''] = /^(.*?)( \(\d\d:\d\d\))?$/s.exec(reason) ?? []
  return reasons(tongue, text).replace(/^Your (?:picture|video) server/, (name) => reasons(tongue, name)) + time
}

const reasons = phraseBook(`
Your picture server | Dein Bildserver | Tu servidor de imágenes | Ton serveur d'images | Il tuo server di immagini | Seu servidor de imagens | 你的图片服务器
Your video server | Dein Videoserver | Tu servidor de vídeos | Ton serveur de vidéos | Il tuo server di video | Seu servidor de vídeos | 你的视频服务器
Nothing makes pictures here yet. It takes a picture server, at home or with a key. | Hier macht noch nichts Bilder. Dafür braucht es einen Bildserver, zu Hause oder mit einem Schlüssel. | Aquí todavía nada crea imágenes. Hace falta un servidor de imágenes, en casa o con una clave. | Rien ne crée encore d'images ici. Il faut un serveur d'images, à la maison ou avec une clé. | Qui ancora niente crea immagini. Serve un server di immagini, in casa o con una chiave. | Nada cria imagens aqui ainda. É preciso um servidor de imagens, em casa ou com uma chave. | 这里还不能生成图片。需要一个图片服务器，可以在家中运行，也可以使用密钥。
Nothing makes videos here yet. It takes a video server, at home or with a key. | Hier macht noch nichts Videos. Dafür braucht es einen Videoserver, zu Hause oder mit einem Schlüssel. | Aquí todavía nada crea vídeos. Hace falta un servidor de vídeos, en casa o con una clave. | Rien ne crée encore de vidéos ici. Il faut un serveur de vidéos, à la maison ou avec une clé. | Qui ancora niente crea video. Serve un server di video, in casa o con una chiave. | Nada cria vídeos aqui ainda. É preciso um servidor de vídeos, em casa ou com uma chave. | 这里还不能生成视频。需要一个视频服务器，可以在家中运行，也可以使用密钥。
<1> at <2> doesn’t answer. Start it, then try again. | <1> unter <2> antwortet nicht. Starte ihn und versuch es dann noch einmal. | <1> en <2> no responde. Inícialo e inténtalo otra vez. | <1> à <2> ne répond pas. Démarre-le, puis réessaie. | <1> su <2> non risponde. Avvialo, poi riprova. | <1> em <2> não responde. Inicie-o e tente de novo. | <1>（<2>）没有响应。请启动它，然后再试一次。
<1> doesn’t answer. Try again in a minute. | <1> antwortet nicht. Versuch es in einer Minute noch einmal. | <1> no responde. Inténtalo otra vez en un minuto. | <1> ne répond pas. Réessaie dans une minute. | <1> non risponde. Riprova tra un minuto. | <1> não responde. Tente de novo em um minuto. | <1>没有响应。请一分钟后再试。
<1> wants a pause. Try again in a minute. | <1> braucht eine Pause. Versuch es in einer Minute noch einmal. | <1> necesita una pausa. Inténtalo otra vez en un minuto. | <1> demande une pause. Réessaie dans une minute. | <1> chiede una pausa. Riprova tra un minuto. | <1> precisa de uma pausa. Tente de novo em um minuto. | <1>需要休息一下。请一分钟后再试。
<1> took too long to answer. | <1> hat zu lange gebraucht. | <1> ha tardado demasiado. | <1> a mis trop de temps à répondre. | <1> ha impiegato troppo tempo. | <1> demorou demais para responder. | <1>响应时间过长。
<1> refuses its key. | <1> nimmt den Schlüssel nicht an. | <1> rechaza la clave. | <1> refuse la clé. | <1> rifiuta la chiave. | <1> recusa a chave. | <1>拒绝了密钥。
<1> wants a key. | <1> verlangt einen Schlüssel. | <1> pide una clave. | <1> demande une clé. | <1> chiede una chiave. | <1> pede uma chave. | <1>需要密钥。
<1> makes no picture of this. Try other words. | <1> macht davon kein Bild. Versuch es mit anderen Worten. | <1> no crea una imagen de esto. Prueba con otras palabras. | <1> n'en fait pas d'image. Essaie avec d'autres mots. | <1> non ne crea un'immagine. Prova con altre parole. | <1> não cria uma imagem disso. Tente outras palavras. | <1>不生成这样的图片。请换个说法。
<1> could not make the picture. | <1> konnte das Bild nicht machen. | <1> no ha podido crear la imagen. | <1> n'a pas pu créer l'image. | <1> non è riuscito a creare l'immagine. | <1> não conseguiu criar a imagem. | <1>未能生成图片。
<1> could not make the picture: <2> | <1> konnte das Bild nicht machen: <2> | <1> no ha podido crear la imagen: <2> | <1> n'a pas pu créer l'image : <2> | <1> non è riuscito a creare l'immagine: <2> | <1> não conseguiu criar a imagem: <2> | <1>未能生成图片：<2>
<1> could not make the video. | <1> konnte das Video nicht machen. | <1> no ha podido crear el vídeo. | <1> n'a pas pu créer la vidéo. | <1> non è riuscito a creare il video. | <1> não conseguiu criar o vídeo. | <1>未能生成视频。
<1> could not make the video: <2> | <1> konnte das Video nicht machen: <2> | <1> no ha podido crear el vídeo: <2> | <1> n'a pas pu créer la vidéo : <2> | <1> non è riuscito a creare il video: <2> | <1> não conseguiu criar o vídeo: <2> | <1>未能生成视频：<2>
`)
