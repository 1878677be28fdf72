/**
 * What a message can carry beside its text. Records that one feature makes and reads by itself (a browser task,
 * a widget, a system entry, a staged build …) are declared by that feature, in the same way.
 */
declare module '#core/records' {
  interface Message {
    /** Older records keep their text here; readers take it where `content` is missing. */
    text?: string
    /** The chat that holds the message, once somebody has asked. */
    _chat70?: string
    /** The text was written by strangers: its pictures and links are shown as plain addresses. */
    outsideText?: true

    // Sent by the user
    files?: SentFile[]
    fileText?: string
    /** Absent once the message was sent. */
    sendState20?: 'sending' | 'failed' | 'stopped'
    queueId20?: string
    /** Written while an answer was on its way: the end of what could be read by then. */
    readByThen?: string
    /** The key of the message that this one answers. */
    replyTo?: string
    thread105?: string
    panelOrigin78?: true
    /** Who started the turn: only "user" may confirm what is waiting for a yes. */
    origin107?: 'user' | 'scheduled' | 'proactive'
    /** The answer that this message asks to revise. */
    amendTarget71?: string
    /** What editing leaves behind: each version with the conversation that followed it. */
    variants58?: MessageVersion[]
    variantIdx58?: number
    voiceAudio63?: string

    /** What few readers want to know, as Markdown below the text. It is folded until somebody opens it. */
    details?: { title: string; text: string }
    detailsOpen?: boolean

    /** What the app itself knows of what was done, below an answer of which others may have told the model what to say. */
    byRecord?: string
    /** Whose mail, letter or file an answer was made of, as one line. */
    whence?: string
    /** Of several, what each of them has told: "And when is that?" asks about one. */
    whenceEach?: { name: string; text: string }[]
    /** Whose words a model had before it. Where nobody can prove on which of them the answer rests, a line names them. */
    hadRead?: {
      of: Teller[]
      line?: string
      /** The same behind what is kept of the answer. */
      place?: string
      /** The answer before says the same. Whoever listens has just heard it. */
      isAsBefore?: true
    }
    /** It tells of an account of which that says where it was read. */
    accountOfOthers?: true
    /** The same of a site at which somebody may pay or sign in. */
    siteOfOthers?: true

    // How an answer came about
    steps?: string[]
    stepsSummary?: string
    stepsOpen?: boolean
    runId83?: string
    startedAt83?: number
    /** When it began to come; before that, the model was thinking. */
    firstWordAt?: number
    finishedAt83?: number
    attempts72?: Attempt[]
    sources?: Source[]
    /** A short question goes on from it: "And in Vienna?" */
    lookedUp?: import('#rules/asks/live-asks').LiveAsk
    thinking129?: string
    /** That old messages were summed up before it, as it stands at the end of the thoughts. */
    summedUp?: string
    /** A row that tells what is being done; no answer. */
    narration76?: true
    truncated?: true
    stopped?: true
    /** Not by the user: the service went away in the middle. */
    brokeOff?: true
    pagesRead?: number
    commandsRun?: number
    teamRounds?: number
    memUsed?: string[]
    browse91?: { url?: string; title?: string; state?: string; shot?: string }
    terminal?: CommandRun[]
    /** A command that was shown here and runs only after a yes. */
    commandAsk?: CommandAsk
    session84?: {
      node?: string
      nodeLabel?: string
      cwd?: string
      running?: boolean
      restarted?: boolean
      restartedAt?: number | null
    }

    // What an answer offers
    suggestions?: string[]
    answerCard26?: { title?: string; actions?: { label?: string; prompt?: string }[] }
    letter104?: { title?: string; body?: string; signoff?: string }
    decision158?: DecisionCard
    confirm74?: ConfirmCard
    codeWait74?: { done?: boolean }
    vaultKeyCard87?: KeyCard & { modelId?: string }
    vaultApiKeyCard88?: KeyCard
    planDropped54?: { path: string }[]
    /** The value is never part of the record. */
    sensitive40?: { kind: 'password' }
    smolvlm?: { images: string[]; question: string }

    // Its versions and translation
    answerVersions71?: string[]
    answerSources71?: (Source[] | undefined)[]
    answerVersionIdx71?: number
    /** The message of the user whose turn produced what the answer says now. */
    turnId177?: string
    translation20?: { text?: string; lang?: string; same?: boolean; error?: string }

    // Pictures, video and link previews
    preview159?: { url: string; title?: string; description?: string; image?: string; host?: string }
    previewChecked159?: true
    imageUrl?: string
    imageSourceUrl?: string
    imageCaption?: string
    imageName?: string
    imageUrls95?: { url?: string; caption?: string }[]
    videoUrl?: string
    localImage40?: { blobUrl?: string; name?: string; caption?: string }
    /** What stands in `localImage40` while the page lives. */
    madePicture?: SentFile

    // Files made for the user; the addresses live as long as the page
    pdfBlobUrl?: string
    pdfName?: string
    pdfSize?: number
    pdfStoreId76?: string
    pdfStoreFailed76?: true
    fileBlobUrl?: string
    fileName?: string
    fileSize?: number
    fileState76?: string
    textArtifact159?: { ext: string; name: string; text: string }
    zipBlobUrl?: string
    zipName?: string
    zipSize?: number
    wantsZip?: boolean
    projectZipName?: string
    /** By file name: what the user has already saved from the preview. */
    savedFiles?: Record<string, true>

    // The end of a build
    /** The build that it tells of. */
    buildJobId20?: string
    /** What can be tried again. */
    buildUnfinished?: true
    buildDone?: true
    /** It is used in a browser, and can be tried beside the chat. */
    isPage?: true

    vote63?: 'up' | 'down'
  }
}

/** Who has written a mail, a service or a file by its name, or of what kind it is where that says more. */
export interface Teller {
  name?: string
  kind?:
    | 'mails'
    | 'invitation'
    | 'task'
    | 'comment'
    | 'forged'
    | 'shared'
    | 'backup'
    | 'pasted'
    | 'told'
    | 'rules'
    | 'unknown'
  /** Who has invited the user, or written the task or the comment. */
  by?: string
  /** As an earlier answer says it. */
  line?: string
}

export interface CommandRun {
  cmd: string
  out?: string
  /** Its exit code, once there is one. */
  code?: number | null
  ok?: boolean
  /** All of it, where `out` is only the beginning. */
  fullOut?: string
  outputPath?: string
  /** It still runs in the chat's shell: in view, waiting for a word of the user, or behind a later command. */
  state?: 'running' | 'asking' | 'left'
  /** Where its output begins in all that the shell has written. */
  since?: number
}

export interface CommandAsk {
  /** Of what was shown, so that a yes can mean nothing else. */
  hash: string
  answer?: 'yes' | 'no'
  /** Its yes is on the way. */
  isPressed?: true
}

/** Under which names the files of a message lie in the file store. */
export function storedFor({ files = [], madePicture }: Partial<import('#core/records').Message>): string[] {
  return [...files, ...(madePicture ? [madePicture] : [])].flatMap(({ attachmentId20, originalId }) =>
    [...new Set([attachmentId20, originalId])].flatMap((id) => id || []),
  )
}

/** A file as it stays on the message. Its text lies in the file store under `attachmentId20`. */
export interface SentFile {
  name: string
  size?: number
  type?: string
  /** A small copy of a picture. */
  dataUrl?: string | null
  /** Finds the picture as it was sent or made, in the file store. */
  originalId?: string
  /** The picture was larger when it was sent. */
  isReduced?: true
  attachmentId20?: string
  storageStatus20?: string
  contentLength20?: number
  readPartial20?: boolean
  pageCount20?: number
  videoFrames?: string[]
  videoDuration?: number
  zipManifest?: { name: string; size?: number }[]
  zipKey?: string
}

export interface Source {
  /** The number by which the answer cites it. */
  n?: number
  url: string
  title?: string
  snippet?: string
  date?: number | string
  /** It stands in a model's answer, and nobody has looked there. */
  isWritten?: true
  /** The weather or a price, as numbers alone: nobody's words stand there. */
  isMeasured?: true
  /** Read as it stood open in a browser. Its address, fetched anew, may be another page, or order something once more. */
  isOpen?: true
}

/** One service that was asked for the answer, or passed over. */
export interface Attempt {
  provider: string
  level?: number
  /** "ok", "skipped", "discarded", or how it failed. */
  outcome: string
  durationMs?: number
  reason?: string
}

export interface MessageVersion {
  content: string
  /** Without it, nobody can tell any more. */
  whose?: import('#chats/others-words').OfOthers
  files: SentFile[]
  /** What models are told of these files. */
  notes?: import('#files/attachment').FileNote[] | undefined
  /** Every message that followed. */
  tail: import('#core/records').Message[]
  /** The builder's record, which only it reads. */
  buildJob: unknown
}

export interface DecisionCard {
  pending?: boolean
  /** For each question the probability of each of its answers. */
  questions?: Record<string, Record<string, number>>
  elapsedMs?: number | null
}

export interface ConfirmCard {
  id: string
  kind?: string
  /** Only where it says more than the message itself. */
  text?: string
  buttons: { id: string; label: string }[]
  /** The id of the button pressed, or "expired". */
  resolved?: string
  /** Its row on the Status screen. */
  approvalId?: string
  fields?: Record<string, string>
  /** What stands below a field as its `note` goes with its value, as long as nobody has changed that. */
  editable?: {
    id: string
    label?: string
    value?: string
    multiline?: boolean
    fixed?: true
    note?: string
    /** When the user has last changed it: the card may be pressed on another day. */
    writtenAt?: number
  }[]
}

/** What is being added to the vault; never the key itself. */
export interface KeyCard {
  ref: string
  displayName?: string
  serviceName?: string
  held?: boolean
  error?: string
  done?: boolean
  removed?: boolean
}
