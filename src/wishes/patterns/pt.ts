/*
 * Gives the Portuguese wordings for each meaning, in Brazilian and European forms side by side,
 * such as “celular” and “telemóvel” or “usuário” and “utilizador”. Beyond spending, pictures and
 * reminders it covers orders about files and what somebody tells of themselves or others. Short
 * words recur under many keys: “por” is in `over`, `forPrice` and `spentOn`, and “para” in both
 * `spentOn` and `newName`. A change under one key therefore leaves the other meanings of the word
 * as they were.
 */
import type { Patterns } from '#wishes/patterns'

/**
 * Bounds have to come from whoever uses these: /e/ or /só/ alone is found inside longer words.
 * `andReadIt` insists on its ending, so “e leia em voz alta” matches and a bare “e leia” doesn't.
 * In `textToCome` the pronoun may stand before or behind “vou”: “texto que te vou enviar” and
 * “texto que vou te enviar” both match. `invitesHer` needs the person as well: “convidá-la” is
 * “convid”, “á” and “-la”, and “convidar ela” has the pronoun apart, while “convidar” alone is
 * left to `invites`. `toldYou` leaves the end of “disse” open, which lets “que te dissemos” in.
 */
export const pt: Patterns = {
  passwords: /senhas/u,
  password: /senha/u,
  digits: /números?|dígitos?/u,
  letters: /letras/u,
  signs: /caracteres/u,
  capitals: /maiúsculas/u,
  smallLetters: /minúsculas/u,
  symbols: /símbolos?/u,
  couple: /um par de/u,
  without: /sem/u,
  only: /só/u,

  loudly: /em voz alta/u,
  andReadIt: /,? e (?:leia|lê|fala|fale|diga)(?: isso)? (?:em voz alta|para mim)/u,
  sayIt: /diga(?:-me)?(?: isso)? em voz alta/u,
  spokenReminder: /lembrete (?:falado|de voz)/u,
  speaks: /ler|cantar/u,
  toDo: /de|que/u,
  chat: /chat|conversa/u,
  inMy: /n[oa] (?:meu |minha )?/u,
  doneThere: /escrev\p{L}*|pergunt\p{L}*/u,

  logIt: /anot[ae] isso|registra isso/u,
  logs: /gasto|registra|anota/u,
  logThat: /(?:anota|registra)[,:]? que/u,
  progress: /progresso/u,
  theOrMy: /[oa]s?|meu|minha/u,
  over: /por/u,
  andAHalf: /e mei[ao]/u,
  setsOf: /séries de/u,
  outOf: /em|de/u,
  sleep: /sono/u,
  night: /noite/u,
  beforeOrAfter: /depois|antes/u,
  bought: /compr(?:ei|ado|amos)/u,
  costs: /custa|custou/u,
  forPrice: /por|a/u,
  spentOn: /em|n[oa]|de|por|para/u,
  spentAt: /com/u,
  of: /de/u,
  and: /e/u,
  besideCount: /acho|penso|eu|ontem|com/u,

  asksOfLog: /quant[oa]s?/u,
  ofMe: /eu|meu|minha/u,
  spans: /dias|semanas|meses/u,
  besideQuestion: /tudo|então/u,

  kin: /filh[oa]|irmão|irmã|esposa|net[oa]|cachorr[oa]|vizinh[oa]/u,
  otherLiving: /bebê|marido|av[óô]|ti[oa]|amig[oa]|chefe|gat[oa]/u,

  standing: /febre|altura|estatura|quilometragem|contador/u,

  upright: /para (?:o |meu )?(?:celular|telemóvel)/u,
  uprightAlone: /vertical/u,
  wide: /formato paisa(?:gem|je)|mais larg[oa]/u,
  wideAlone: /horizontal/u,
  square: /quadrad[oa]/u,
  media: /fotos?|imagem/u,
  pictures: /imagens|desenhos|fotos/u,
  from: /de|com/u,

  hoursAhead: /próximas (?:[\p{L}\d]+ )?horas/u,
  daysAhead: /previsão|dias|fim de semana|resto da semana/u,
  now: /agora/u,

  howFar:
    /(?:como (?:está|vai)(?: indo)?|(?:já )?(?:terminou|acabou|terminaste|acabaste|está pront[oa])|quanto (?:falta|tempo falta)|falta muito|em que pé está)(?: (?:já|ainda))?/u,

  calls: /não|desculpa/u,
  undo: /desfaz(?:er)?(?: tudo)?|desfaça(?: tudo)?/u,
  bringBack: /(?:coloca|põe|bota) de volta/u,

  // "Do" is English, too.
  sentBy: /d[ae]/u,

  onPage: /(?:na|a) (?:\p{L}+ ){0,2}(?:página|site|tela)/u,
  makesFile: /crie|adicione|novo|escreva/u,

  textToCome:
    /(?:textos?|conteúdo|mensagem|notas|artigo|rascunho|receita|lista|poema|carta) que (?:te |lhe )?(?:vou (?:te |lhe )?(?:dar|enviar|mandar|colar|escrever)|darei|enviarei|mandarei|colarei)/u,
  dear: /olá/u,

  theFile: /os?|[dn][oa]|meu|minha/u,
  aNew: /uma?/u,
  exceptFile: /exceto|menos|sem/u,
  inThe: /n[oa]/u,
  allOfThem: /estes|[ao]s (?:dois|duas|três)/u,
  goesFirst: /(?:vai )?primeir[oa]/u,
  goesLast: /(?:vai )?(?:(?:por|no) )?(?:último|fim)/u,
  firstComes: /primeiro/u,
  appends: /acrescent\p{L}*|anex\p{L}*/u,
  toIt: /ao/u,
  behindIt: /depois/u,
  photo: /foto|imagem/u,
  slides: /apresentação/u,

  deletesFile: /apagar|remover|tirar|excluir/u,
  sendsFile: /mostre|envie/u,
  codeOfFile: /conteúdo/u,
  writesFile: /escreva/u,
  renamesFile: /renomeie/u,
  newName: /para/u,
  besideFile: /o|arquivo/u,
  inProject: /no|do|projeto/u,
  files: /arquivos/u,
  listsFiles: /quais/u,
  besideList: /tem/u,

  theUser: /[ou] (?:usuário|utilizador)/u,
  i: /eu/u,
  iDo: /sou|estou|tenho|moro|trabalho/u,
  heDoes: /mora|tem|trabalha|é|está/u,
  they: /el[ea]s?/u,
  my: /meus?|minhas?|noss[oa]s?/u,
  his: /seus?|suas?/u,
  beforeThing: /com|sem|em/u,
  dateOf: /aniversário d[aeo]/u,

  here: /aqui/u,
  theSun: /(?:é o|do) sol/u,
  oughtToBe: /(?:deve|deveria) (?:estar|ser)/u,
  atWhich: /a quant[oa]s?/u,
  heat: /graus/u,
  untilDay: /até/u,
  looksLike: /que (?:aspeto|aparência) tem/u,
  toDownload: /baixar?/u,
  thorough: /a fundo|com fontes/u,
  asksNews: /(?:a que horas|quando|até que horas) (?:abrem?|fecham?)/u,
  newsTopic: /notícias|manchetes|classificação/u,
  mood: /boas/u,

  // “The wedding is on the 12th, I need the dress before”
  sooner: /antes/u,

  saidAnew: /mais (?:curto|breve|simples)|resume|resuma|em (?:uma|duas|três|poucas|outras|\d+) (?:palavras?|frases?)/u,

  invitesHer: /convid[aeáê]r?(?:-l?[ao]s?| el[ae]s?)/u,
  invites: /convi[dt]\p{L}*/u,

  limits: /antes|depois|até|desde|mais de|menos de|só|apenas|primeir[oa]s?/u,

  toldYou: /que te (?:dei|disse\p{L}*|falei|mandei|enviei)|que falamos/u,
  keptHere: /que (?:eu )?(?:disse|escrevi|guardei|salvei)|em todo lugar/u,
}
