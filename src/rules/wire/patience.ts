/**
 * How long silence is waited for, in milliseconds. The page waits for the relay, and the relay for a model's server, so
 * each inner wait has to end well before the one around it: else nobody gets to ask the next service.
 */
export const PATIENCE = {
  relay: {
    /** Then the relay looks whether the server is there at all. One that is may take its time: slow is not down. */
    silence: 12_000,
    /** For the list of the models that a server offers. */
    list: 5_000,
    /** How often a stream says that a slow model is at work. */
    signs: 5_000,
    /** A model on the user's own machine may have to be loaded, and then to read for minutes. */
    answer: 300_000,
    betweenPieces: 120_000,
    /** For the first answer of a model that is being connected. */
    trial: 45_000,
    /** For half a minute of speech in writing: a computer at home may need longer than it takes to speak. */
    transcript: 110_000,
    /** For the speech server; then the voice that comes along takes its turn. */
    speech: 12_000,
    /** For a connected service, and for one that is sent a file. */
    connector: 100_000,
    connectorUpload: 280_000,
    /** For a look into one before a question is answered. */
    look: 16_000,
  },
  page: {
    /** For the next sign of a model that nobody could stand in for. */
    answer: 310_000,
    /** Without a sign from the relay the page asks the next service. */
    silence: 30_000,
    trial: 60_000,
    transcript: 120_000,
    speech: 20_000,
    /** For a long text that nobody waits for in a conversation: a small computer speaks it for a minute. */
    recording: 80_000,
    /** For an answer that comes in one piece, and for one that is written while it is read. */
    whole: 55_000,
    streamed: 120_000,
    /** For the first word, and for the last, of an answer of which no sign tells that it is being made. */
    firstWord: 45_000,
    lastWord: 150_000,
    /** Public services without a key. */
    keyless: { ostrel: 35_000, broken: 20_000, curious: 20_000, prexzy: 20_000 },
    /** The usual tries of a turn, and all of it with its last ways out. */
    tries: 90_000,
    turn: 150_000,
    /** From the plan to the checked report. A model at home may write for half of it. */
    research: 600_000,
    /** For one file of a build. A model at home may write on it for minutes. */
    file: 1_200_000,
    /** For what a connected service does, and for a file that is sent to it. */
    connector: 120_000,
    connectorUpload: 300_000,
    look: 20_000,
    /** For a small question before an answer that stands without it, and for all that follow from its reply. */
    aside: 8_000,
    asides: 20_000,
  },
} as const
