/*
 * Holds the translations for what is said while a picture or video is being made and when it
 * fails. `words` has the short labels by language code. `book` is one text handed to `phraseBook`,
 * with a phrase on each line: English first, then German, Spanish, French, Italian, Portuguese and
 * Chinese, separated by bars. The order of the columns is fixed, so a new line needs all seven in
 * the same order. Marks such as <1> and <2> stand for the parts that vary, and a translation may
 * leave one out: "has no model named <2> for <3>" has no <3> in the other languages.
 */
import { type PhraseBook, phraseBook } from '#rules/language/phrase-book'
import type { MakingWords } from '#studio/making-words'

/**
 * English has no entry here, so whoever reads this must expect to find nothing for a language. The
 * type accepts any string as a key and therefore doesn't tell when a language is absent; within an
 * entry, `MakingWords` sets which labels belong there. Each entry has the same eight, and a new
 * label has to be added to all six languages. The codes are bare, without a region: something like
 * "pt-BR" has to be cut down to "pt" before it finds its entry.
 */
export const words: Readonly<Record<string, MakingWords>> = {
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

/** The lines about a picture or video that have something to say of it. */
export const book: PhraseBook = phraseBook(`
Your picture server | Dein Bildserver | Tu servidor de imágenes | Ton serveur d'images | Il tuo server di immagini | Seu servidor de imagens | 你的图片服务器
Your video server | Dein Videoserver | Tu servidor de vídeos | Ton serveur de vidéos | Il tuo server di video | Seu servidor de vídeos | 你的视频服务器
The image provider | Der Bilddienst | El servicio de imágenes | Le service d'images | Il servizio di immagini | O serviço de imagens | 图片服务
The video provider | Der Videodienst | El servicio de vídeos | Le service de vidéos | Il servizio di video | O serviço de vídeos | 视频服务
Nothing makes pictures here yet. It takes a picture server, at home or with a key. | Hier macht noch nichts Bilder. Dafür braucht es einen Bildserver, zu Hause oder mit einem Schlüssel. | Aquí todavía nada crea imágenes. Hace falta un servidor de imágenes, en casa o con una clave. | Rien ne crée encore d'images ici. Il faut un serveur d'images, à la maison ou avec une clé. | Qui ancora niente crea immagini. Serve un server di immagini, in casa o con una chiave. | Nada cria imagens aqui ainda. É preciso um servidor de imagens, em casa ou com uma chave. | 这里还不能生成图片。需要一个图片服务器，可以在家中运行，也可以使用密钥。
Nothing makes videos here yet. It takes a video server, at home or with a key. | Hier macht noch nichts Videos. Dafür braucht es einen Videoserver, zu Hause oder mit einem Schlüssel. | Aquí todavía nada crea vídeos. Hace falta un servidor de vídeos, en casa o con una clave. | Rien ne crée encore de vidéos ici. Il faut un serveur de vidéos, à la maison ou avec une clé. | Qui ancora niente crea video. Serve un server di video, in casa o con una chiave. | Nada cria vídeos aqui ainda. É preciso um servidor de vídeos, em casa ou com uma chave. | 这里还不能生成视频。需要一个视频服务器，可以在家中运行，也可以使用密钥。
<1> at <2> doesn’t answer. Start it, then try again. | <1> unter <2> antwortet nicht. Starte ihn und versuch es dann noch einmal. | <1> en <2> no responde. Inícialo e inténtalo otra vez. | <1> à <2> ne répond pas. Démarre-le, puis réessaie. | <1> su <2> non risponde. Avvialo, poi riprova. | <1> em <2> não responde. Inicie-o e tente de novo. | <1>（<2>）没有响应。请启动它，然后再试一次。
<1> doesn’t answer. Try again in a minute. | <1> antwortet nicht. Versuch es in einer Minute noch einmal. | <1> no responde. Inténtalo otra vez en un minuto. | <1> ne répond pas. Réessaie dans une minute. | <1> non risponde. Riprova tra un minuto. | <1> não responde. Tente de novo em um minuto. | <1>没有响应。请一分钟后再试。
<1> could not be reached. | <1> war nicht zu erreichen. | <1> no responde. | <1> n'a pas répondu. | <1> non ha risposto. | <1> não respondeu. | 无法连接<1>。
<1> returned an error. | <1> hat einen Fehler gemeldet. | <1> ha dado un error. | <1> a renvoyé une erreur. | <1> ha dato un errore. | <1> deu um erro. | <1>返回了错误。
<1> wants a pause. Try again in a minute. | <1> braucht eine Pause. Versuch es in einer Minute noch einmal. | <1> necesita una pausa. Inténtalo otra vez en un minuto. | <1> demande une pause. Réessaie dans une minute. | <1> chiede una pausa. Riprova tra un minuto. | <1> precisa de uma pausa. Tente de novo em um minuto. | <1>需要休息一下。请一分钟后再试。
<1> took too long to answer. | <1> hat zu lange gebraucht. | <1> ha tardado demasiado. | <1> a mis trop de temps à répondre. | <1> ha impiegato troppo tempo. | <1> demorou demais para responder. | <1>响应时间过长。
<1> refuses its key. | <1> nimmt den Schlüssel nicht an. | <1> rechaza la clave. | <1> refuse la clé. | <1> rifiuta la chiave. | <1> recusa a chave. | <1>拒绝了密钥。
<1> wants a key. | <1> verlangt einen Schlüssel. | <1> pide una clave. | <1> demande une clé. | <1> chiede una chiave. | <1> pede uma chave. | <1>需要密钥。
<1> makes no picture of this. Try other words. | <1> macht davon kein Bild. Versuch es mit anderen Worten. | <1> no crea una imagen de esto. Prueba con otras palabras. | <1> n'en fait pas d'image. Essaie avec d'autres mots. | <1> non ne crea un'immagine. Prova con altre parole. | <1> não cria uma imagem disso. Tente outras palavras. | <1>不生成这样的图片。请换个说法。
<1> could not make the picture. | <1> konnte das Bild nicht machen. | <1> no ha podido crear la imagen. | <1> n'a pas pu créer l'image. | <1> non è riuscito a creare l'immagine. | <1> não conseguiu criar a imagem. | <1>未能生成图片。
<1> could not make the picture: <2> | <1> konnte das Bild nicht machen: <2> | <1> no ha podido crear la imagen: <2> | <1> n'a pas pu créer l'image : <2> | <1> non è riuscito a creare l'immagine: <2> | <1> não conseguiu criar a imagem: <2> | <1>未能生成图片：<2>
<1> could not make the video. | <1> konnte das Video nicht machen. | <1> no ha podido crear el vídeo. | <1> n'a pas pu créer la vidéo. | <1> non è riuscito a creare il video. | <1> não conseguiu criar o vídeo. | <1>未能生成视频。
<1> could not make the video: <2> | <1> konnte das Video nicht machen: <2> | <1> no ha podido crear el vídeo: <2> | <1> n'a pas pu créer la vidéo : <2> | <1> non è riuscito a creare il video: <2> | <1> não conseguiu criar o vídeo: <2> | <1>未能生成视频：<2>
<1> offers no model for pictures. | <1> hat kein Modell für Bilder. | <1> no tiene ningún modelo para imágenes. | <1> n'a pas de modèle pour les images. | <1> non ha un modello per le immagini. | <1> não tem modelo para imagens. | <1>没有生成图片的模型。
<1> offers no model for videos. | <1> hat kein Modell für Videos. | <1> no tiene ningún modelo para vídeos. | <1> n'a pas de modèle pour les vidéos. | <1> non ha un modello per i video. | <1> não tem modelo para vídeos. | <1>没有生成视频的模型。
<1> has no model named <2> for <3>. | <1> hat kein Modell namens <2>. | <1> no tiene ningún modelo llamado <2>. | <1> n'a pas de modèle nommé <2>. | <1> non ha un modello chiamato <2>. | <1> não tem um modelo chamado <2>. | <1>没有名为 <2> 的模型。
<1> has no model for <2>. | <1> hat dafür kein Modell. | <1> no tiene ningún modelo para eso. | <1> n'a pas de modèle pour cela. | <1> non ha un modello per questo. | <1> não tem modelo para isso. | <1>没有相应的模型。
<1> makes no video of this. Try other words. | <1> macht davon kein Video. Versuch es mit anderen Worten. | <1> no crea un vídeo de esto. Prueba con otras palabras. | <1> n'en fait pas de vidéo. Essaie avec d'autres mots. | <1> non ne crea un video. Prova con altre parole. | <1> não cria um vídeo disso. Tente outras palavras. | <1>不生成这样的视频。请换个说法。
<1> has answered without a picture. | <1> hat geantwortet, aber ohne Bild. | <1> ha respondido sin imagen. | <1> a répondu sans image. | <1> ha risposto senza immagine. | <1> respondeu sem imagem. | <1>的回复中没有图片。
<1> has answered without a video. | <1> hat geantwortet, aber ohne Video. | <1> ha respondido sin vídeo. | <1> a répondu sans vidéo. | <1> ha risposto senza video. | <1> respondeu sem vídeo. | <1>的回复中没有视频。
<1> has answered with something that is no picture. | <1> hat etwas geschickt, das kein Bild ist. | <1> ha enviado algo que no es una imagen. | <1> a envoyé autre chose qu'une image. | <1> ha inviato qualcosa che non è un’immagine. | <1> enviou algo que não é uma imagem. | <1>返回的内容不是图片。
<1> has answered with something that is no video. | <1> hat etwas geschickt, das kein Video ist. | <1> ha enviado algo que no es un vídeo. | <1> a envoyé autre chose qu'une vidéo. | <1> ha inviato qualcosa che non è un video. | <1> enviou algo que não é um vídeo. | <1>返回的内容不是视频。
An attached file is no longer there. Attach it again. | Eine angehängte Datei ist nicht mehr da. Häng sie noch einmal an. | Un archivo adjunto ya no está. Adjúntalo otra vez. | Un fichier joint n'est plus là. Joins-le de nouveau. | Un file allegato non c’è più. Allegalo di nuovo. | Um arquivo anexado não está mais lá. Anexe de novo. | 附件已不存在，请重新附上。
The server was restarted while this was being made. | Der Server wurde dabei neu gestartet. | El servidor se reinició mientras tanto. | Le serveur a redémarré entre-temps. | Il server è stato riavviato nel frattempo. | O servidor foi reiniciado enquanto isso. | 生成期间服务器重启了。
Something went wrong on the server. Its log says what. | Auf dem Server ist etwas schiefgegangen. Was, steht in seinem Protokoll. | Algo ha fallado en el servidor. Su registro dice qué. | Une erreur s'est produite sur le serveur. Son journal dit laquelle. | Qualcosa è andato storto sul server. Il suo registro dice cosa. | Algo deu errado no servidor. O registro dele diz o quê. | 服务器出错了，日志里有详情。
Image providers rate-limited. Try again in about a minute. | Es kam kein Bild. Versuch es in einer Minute noch einmal. | No ha llegado ninguna imagen. Inténtalo otra vez en un minuto. | Aucune image n'est arrivée. Réessaie dans une minute. | Non è arrivata nessuna immagine. Riprova tra un minuto. | Nenhuma imagem chegou. Tente de novo em um minuto. | 没有收到图片，请一分钟后再试。
What should the picture show? | Was soll auf dem Bild sein? | ¿Qué debe mostrar la imagen? | Que doit montrer l'image ? | Che cosa deve mostrare l’immagine? | O que a imagem deve mostrar? | 图片上要有什么？
What should the video show? | Was soll das Video zeigen? | ¿Qué debe mostrar el vídeo? | Que doit montrer la vidéo ? | Che cosa deve mostrare il video? | O que o vídeo deve mostrar? | 视频里要有什么？
Made from your words alone. | Nur nach deinen Worten gemacht, ohne das Angehängte. | Creado solo con tus palabras, sin lo adjunto. | Créé d'après tes mots seuls, sans les fichiers joints. | Creato solo dalle tue parole, senza gli allegati. | Criado só com as suas palavras, sem os anexos. | 仅根据你的文字生成，未使用附件。
`)
