import { tongueOf } from '#rules/language/languages'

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

/** In the language of the order, as the caption above it. */
export const makingWords = (prompt: string): typeof english => others[tongueOf(prompt)] ?? english
