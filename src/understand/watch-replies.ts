import { tongueOf } from '#rules/language/languages'

/** What is said of something that is watched at a connected service. */
const english = {
  mailOf: (who: string) => `mail from ${who}`,
  mailAbout: (words: string) => `mail about ${words}`,
  allMail: 'your mail',
  issues: (place: string) => `issues in ${place}`,
  pulls: (place: string) => `pull requests in ${place}`,
  flight: (ident: string) => `Flight ${ident}`,
  /** As it stands in the list of tasks. */
  task: (what: string) => `Watch ${what}`,
  noBackground: (what: string) => `I can't watch ${what}: background sync is turned off for this service.`,
  readingOff: (what: string, name: string) => `I can't watch ${what}: reading from ${name} is turned off.`,
  notYet: (what: string) => `I can't watch ${what} yet.`,
  noLook: (what: string) => `I can't watch ${what}: the service did not let me look there.`,
  unknownSender: (who: string) =>
    `I found no mail from ${who} and no address. Tell me the address, as in “Tell me when there is mail from ann@lake.example”.`,
  noFlightService:
    'FlightAware is not connected yet — add your AeroAPI key in its Settings row first. The free Personal tier allows 500 calls a month.',
  noFlight: (ident: string) => `I could not find flight ${ident} — check the flight number.`,
  notListed: (flight: string, isDay: boolean) =>
    `${flight} isn’t listed ${isDay ? 'for that day' : 'just now'}. Services know a flight about two days before it leaves: ask me again then.`,
  noRoom: 'That could not be saved: there is no room left on this device.',
  hereAlone: 'The server did not save it yet; I try that again by myself.',
  watching: (what: string, when: string) =>
    `I'm watching ${what}. I look ${when}, also while Vexora is closed, and tell you here when there is something new.`,
  toEnd: 'Say “stop watching” to end it.',
  watchingFlight: (ident: string, route: string, leaves: string) =>
    `Watching flight ${ident}${route && ` (${route})`}${leaves && `, departing ${leaves}`}.`,
  flightNews: (connection: string) =>
    `I will tell you when the delay changes, the gate changes, or the flight is cancelled, diverted or arrived${connection && ` — and if it looks like missing the connection to ${connection}`}.`,
  noConnection: (ident: string) => `When ${ident} leaves isn’t listed yet, so I can't tell whether you reach it.`,
  remindBefore: 'Remind me 30 minutes before',
  remind: (when: string, flight: string) => `Remind me ${when}: ${flight} leaves`,
}

export type WatchReplies = typeof english

const replies: Readonly<Record<string, WatchReplies>> = {
  de: {
    mailOf: (who) => `Mails von ${who}`,
    mailAbout: (words) => `Mails über ${words}`,
    allMail: 'deine Mails',
    issues: (place) => `Issues in ${place}`,
    pulls: (place) => `Pull Requests in ${place}`,
    flight: (ident) => `Flug ${ident}`,
    task: (what) => `${what} beobachten`,
    noBackground: (what) =>
      `Ich kann das nicht beobachten (${what}): Das Lesen im Hintergrund ist für diesen Dienst ausgeschaltet.`,
    readingOff: (what, name) => `Ich kann das nicht beobachten (${what}): Das Lesen bei ${name} ist ausgeschaltet.`,
    notYet: (what) => `Das kann ich noch nicht beobachten (${what}).`,
    noLook: (what) => `Ich kann das nicht beobachten (${what}): Der Dienst hat mich nicht nachsehen lassen.`,
    unknownSender: (who) =>
      `Ich finde keine Mail von „${who}“ und keine Adresse. Nenn mir die Adresse, etwa: „Sag mir, wenn eine Mail von ann@lake.example kommt“.`,
    noFlightService:
      'FlightAware ist noch nicht verbunden. Füge zuerst deinen AeroAPI-Schlüssel in den Einstellungen hinzu. Der kostenlose Tarif erlaubt 500 Abfragen im Monat.',
    noFlight: (ident) => `Ich finde den Flug ${ident} nicht. Prüf bitte die Flugnummer.`,
    notListed: (flight, isDay) =>
      `${flight} ist ${isDay ? 'für diesen Tag' : 'gerade'} nicht gelistet. Die Dienste kennen einen Flug etwa zwei Tage vor dem Abflug: Frag mich dann noch einmal.`,
    noRoom: 'Das konnte nicht gespeichert werden: Auf diesem Gerät ist kein Platz mehr.',
    hereAlone: 'Der Server hat es noch nicht gespeichert, ich versuche das von selbst noch einmal.',
    watching: (what, when) =>
      `Ich achte jetzt auf ${what}. Ich sehe ${when} nach, auch wenn Vexora geschlossen ist, und sage dir hier, wenn es Neues gibt.`,
    toEnd: 'Mit „Hör auf zu beobachten“ endet das.',
    watchingFlight: (ident, route, leaves) =>
      `Ich beobachte den Flug ${ident}${route && ` (${route})`}${leaves && `, Abflug ${leaves}`}.`,
    flightNews: (connection) =>
      `Ich sage dir, wenn sich Verspätung oder Gate ändern und wenn er gestrichen, umgeleitet oder gelandet ist${connection && `, und auch, wenn der Anschluss an ${connection} knapp wird`}.`,
    noConnection: (ident) =>
      `Wann ${ident} abfliegt, ist noch nicht gelistet. Ob du den Anschluss erreichst, kann ich daher nicht sagen.`,
    remindBefore: '30 Minuten vorher erinnern',
    remind: (when, flight) => `Erinnere mich ${when}: ${flight} fliegt ab`,
  },
  es: {
    mailOf: (who) => `correos de ${who}`,
    mailAbout: (words) => `correos sobre ${words}`,
    allMail: 'tus correos',
    issues: (place) => `issues en ${place}`,
    pulls: (place) => `pull requests en ${place}`,
    flight: (ident) => `Vuelo ${ident}`,
    task: (what) => `Vigilar ${what}`,
    noBackground: (what) =>
      `No puedo vigilar ${what}: la lectura en segundo plano está desactivada para este servicio.`,
    readingOff: (what, name) => `No puedo vigilar ${what}: la lectura de ${name} está desactivada.`,
    notYet: (what) => `Todavía no puedo vigilar ${what}.`,
    noLook: (what) => `No puedo vigilar ${what}: el servicio no me ha dejado mirar.`,
    unknownSender: (who) =>
      `No encuentro ningún correo de ${who} ni su dirección. Dime la dirección, por ejemplo: «Avísame cuando llegue un correo de ann@lake.example».`,
    noFlightService:
      'FlightAware aún no está conectado. Añade antes tu clave de AeroAPI en Ajustes. El plan gratuito permite 500 consultas al mes.',
    noFlight: (ident) => `No encuentro el vuelo ${ident}. Comprueba el número.`,
    notListed: (flight, isDay) =>
      `${flight} no aparece ${isDay ? 'para ese día' : 'ahora mismo'}. Los servicios conocen un vuelo unos dos días antes de salir: pregúntame entonces.`,
    noRoom: 'No se ha podido guardar: no queda espacio en este dispositivo.',
    hereAlone: 'El servidor aún no lo ha guardado; lo intento otra vez por mi cuenta.',
    watching: (what, when) =>
      `Estoy pendiente de ${what}. Miro ${when}, también con Vexora cerrado, y te aviso aquí cuando haya algo nuevo.`,
    toEnd: 'Di «deja de vigilar» para terminar.',
    watchingFlight: (ident, route, leaves) =>
      `Vigilo el vuelo ${ident}${route && ` (${route})`}${leaves && `, salida ${leaves}`}.`,
    flightNews: (connection) =>
      `Te aviso si cambia el retraso o la puerta, y si se cancela, se desvía o ha llegado${connection && `, y también si parece que pierdes la conexión con ${connection}`}.`,
    noConnection: (ident) => `La salida de ${ident} aún no aparece, así que no puedo decir si llegas a esa conexión.`,
    remindBefore: 'Recordármelo 30 minutos antes',
    remind: (when, flight) => `Recuérdame ${when}: sale el ${flight}`,
  },
  fr: {
    mailOf: (who) => `les e-mails de ${who}`,
    mailAbout: (words) => `les e-mails sur ${words}`,
    allMail: 'tes e-mails',
    issues: (place) => `les issues de ${place}`,
    pulls: (place) => `les pull requests de ${place}`,
    flight: (ident) => `Vol ${ident}`,
    task: (what) => `Surveiller ${what}`,
    noBackground: (what) =>
      `Je ne peux pas surveiller ${what} : la lecture en arrière-plan est désactivée pour ce service.`,
    readingOff: (what, name) => `Je ne peux pas surveiller ${what} : la lecture de ${name} est désactivée.`,
    notYet: (what) => `Je ne peux pas encore surveiller ${what}.`,
    noLook: (what) => `Je ne peux pas surveiller ${what} : le service ne m'a pas laissé regarder.`,
    unknownSender: (who) =>
      `Je ne trouve aucun e-mail de ${who} ni son adresse. Donne-moi l'adresse, par exemple : « Préviens-moi quand il y a un e-mail de ann@lake.example ».`,
    noFlightService:
      "FlightAware n'est pas encore connecté. Ajoute d'abord ta clé AeroAPI dans les réglages. L'offre gratuite permet 500 demandes par mois.",
    noFlight: (ident) => `Je ne trouve pas le vol ${ident}. Vérifie le numéro.`,
    notListed: (flight, isDay) =>
      `${flight} n'est pas listé ${isDay ? 'pour ce jour' : 'pour le moment'}. Les services connaissent un vol environ deux jours avant le départ : redemande-moi alors.`,
    noRoom: "Cela n'a pas pu être enregistré : il n'y a plus de place sur cet appareil.",
    hereAlone: "Le serveur ne l'a pas encore enregistré ; je réessaie de moi-même.",
    watching: (what, when) =>
      `Je surveille ${what}. Je regarde ${when}, même quand Vexora est fermé, et je te préviens ici s'il y a du nouveau.`,
    toEnd: 'Dis « arrête de surveiller » pour y mettre fin.',
    watchingFlight: (ident, route, leaves) =>
      `Je surveille le vol ${ident}${route && ` (${route})`}${leaves && `, départ ${leaves}`}.`,
    flightNews: (connection) =>
      `Je te préviens si le retard ou la porte change, et si le vol est annulé, dérouté ou arrivé${connection && `, et aussi si la correspondance avec ${connection} semble manquée`}.`,
    noConnection: (ident) =>
      `Le départ de ${ident} n'est pas encore listé : je ne peux pas dire si tu auras cette correspondance.`,
    remindBefore: 'Me le rappeler 30 minutes avant',
    remind: (when, flight) => `Rappelle-moi ${when} : départ du ${flight}`,
  },
  it: {
    mailOf: (who) => `le e-mail di ${who}`,
    mailAbout: (words) => `le e-mail su ${words}`,
    allMail: 'le tue e-mail',
    issues: (place) => `le issue di ${place}`,
    pulls: (place) => `le pull request di ${place}`,
    flight: (ident) => `Volo ${ident}`,
    task: (what) => `Tenere d’occhio ${what}`,
    noBackground: (what) =>
      `Non posso tenere d’occhio ${what}: la lettura in background è disattivata per questo servizio.`,
    readingOff: (what, name) => `Non posso tenere d’occhio ${what}: la lettura di ${name} è disattivata.`,
    notYet: (what) => `Non posso ancora tenere d’occhio ${what}.`,
    noLook: (what) => `Non posso tenere d’occhio ${what}: il servizio non mi ha lasciato guardare.`,
    unknownSender: (who) =>
      `Non trovo nessuna e-mail di ${who} né il suo indirizzo. Dimmi l’indirizzo, per esempio: «Avvisami quando arriva una mail da ann@lake.example».`,
    noFlightService:
      'FlightAware non è ancora collegato. Aggiungi prima la tua chiave AeroAPI nelle impostazioni. Il piano gratuito permette 500 richieste al mese.',
    noFlight: (ident) => `Non trovo il volo ${ident}. Controlla il numero.`,
    notListed: (flight, isDay) =>
      `${flight} non è elencato ${isDay ? 'per quel giorno' : 'in questo momento'}. I servizi conoscono un volo circa due giorni prima della partenza: chiedimelo allora.`,
    noRoom: 'Non è stato possibile salvarlo: su questo dispositivo non c’è più spazio.',
    hereAlone: 'Il server non l’ha ancora salvato; riprovo da solo.',
    watching: (what, when) =>
      `Tengo d’occhio ${what}. Guardo ${when}, anche quando Vexora è chiuso, e ti avviso qui quando c’è qualcosa di nuovo.`,
    toEnd: 'Di’ «smetti di controllare» per finire.',
    watchingFlight: (ident, route, leaves) =>
      `Seguo il volo ${ident}${route && ` (${route})`}${leaves && `, partenza ${leaves}`}.`,
    flightNews: (connection) =>
      `Ti avviso se cambiano il ritardo o il gate, e se è cancellato, dirottato o arrivato${connection && `, e anche se sembra che tu perda la coincidenza con ${connection}`}.`,
    noConnection: (ident) =>
      `La partenza di ${ident} non è ancora elencata, quindi non so dirti se prendi la coincidenza.`,
    remindBefore: 'Ricordamelo 30 minuti prima',
    remind: (when, flight) => `Ricordami ${when}: parte il ${flight}`,
  },
  pt: {
    mailOf: (who) => `e-mails de ${who}`,
    mailAbout: (words) => `e-mails sobre ${words}`,
    allMail: 'os seus e-mails',
    issues: (place) => `issues em ${place}`,
    pulls: (place) => `pull requests em ${place}`,
    flight: (ident) => `Voo ${ident}`,
    task: (what) => `Acompanhar ${what}`,
    noBackground: (what) =>
      `Não posso acompanhar ${what}: a leitura em segundo plano está desativada para este serviço.`,
    readingOff: (what, name) => `Não posso acompanhar ${what}: a leitura de ${name} está desativada.`,
    notYet: (what) => `Ainda não posso acompanhar ${what}.`,
    noLook: (what) => `Não posso acompanhar ${what}: o serviço não me deixou olhar.`,
    unknownSender: (who) =>
      `Não encontro nenhum e-mail de ${who} nem o endereço. Diga o endereço, por exemplo: “Me avise quando chegar um e-mail de ann@lake.example”.`,
    noFlightService:
      'O FlightAware ainda não está conectado. Adicione antes a sua chave da AeroAPI nas configurações. O plano gratuito permite 500 consultas por mês.',
    noFlight: (ident) => `Não encontro o voo ${ident}. Confira o número.`,
    notListed: (flight, isDay) =>
      `${flight} não aparece ${isDay ? 'para esse dia' : 'agora'}. Os serviços conhecem um voo cerca de dois dias antes da partida: pergunte de novo então.`,
    noRoom: 'Não foi possível salvar: não há mais espaço neste aparelho.',
    hereAlone: 'O servidor ainda não salvou; tento de novo sozinho.',
    watching: (what, when) =>
      `Estou acompanhando ${what}. Olho ${when}, também com o Vexora fechado, e aviso aqui quando houver novidade.`,
    toEnd: 'Diga “pare de acompanhar” para encerrar.',
    watchingFlight: (ident, route, leaves) =>
      `Acompanho o voo ${ident}${route && ` (${route})`}${leaves && `, partida ${leaves}`}.`,
    flightNews: (connection) =>
      `Aviso quando o atraso ou o portão mudar, e se for cancelado, desviado ou tiver chegado${connection && `, e também se parecer que você perde a conexão com ${connection}`}.`,
    noConnection: (ident) => `A partida de ${ident} ainda não aparece, então não sei dizer se você alcança a conexão.`,
    remindBefore: 'Lembrar 30 minutos antes',
    remind: (when, flight) => `Lembre-me ${when}: sai o ${flight}`,
  },
  zh: {
    mailOf: (who) => `来自${who}的邮件`,
    mailAbout: (words) => `关于${words}的邮件`,
    allMail: '你的邮件',
    issues: (place) => `${place} 的 issue`,
    pulls: (place) => `${place} 的 pull request`,
    flight: (ident) => `航班 ${ident}`,
    task: (what) => `关注${what}`,
    noBackground: (what) => `我不能关注${what}：这项服务的后台读取已关闭。`,
    readingOff: (what, name) => `我不能关注${what}：${name} 的读取已关闭。`,
    notYet: (what) => `我还不能关注${what}。`,
    noLook: (what) => `我不能关注${what}：该服务没有让我查看。`,
    unknownSender: (who) =>
      `找不到来自${who}的邮件，也没有地址。请告诉我地址，例如“有 ann@lake.example 的邮件就告诉我”。`,
    noFlightService: 'FlightAware 还没有连接。请先在设置中添加你的 AeroAPI 密钥。免费版每月可查询 500 次。',
    noFlight: (ident) => `找不到航班 ${ident}，请检查航班号。`,
    notListed: (flight, isDay) =>
      `${isDay ? '那一天' : '现在'}查不到${flight}。服务一般在起飞前约两天才有信息，到时请再问我。`,
    noRoom: '无法保存：这台设备上没有空间了。',
    hereAlone: '服务器还没有保存，我会自动重试。',
    watching: (what, when) => `我会关注${what}，${when}查看一次，Vexora 关闭时也会看。有新内容就在这里告诉你。`,
    toEnd: '说“停止关注”即可结束。',
    watchingFlight: (ident, route, leaves) =>
      `正在关注航班 ${ident}${route && `（${route}）`}${leaves && `，${leaves}起飞`}。`,
    flightNews: (connection) =>
      `延误或登机口有变化，或航班取消、改降、到达时，我会告诉你${connection && `；如果可能赶不上 ${connection}，也会告诉你`}。`,
    noConnection: (ident) => `还查不到 ${ident} 的起飞时间，所以无法判断能不能赶上。`,
    remindBefore: '提前 30 分钟提醒我',
    remind: (when, flight) => `${when}提醒我：${flight}起飞`,
  },
}

/** In the language of what the user has said. */
export const watchRepliesTo = (said: string): WatchReplies => replies[tongueOf(said)] ?? english
