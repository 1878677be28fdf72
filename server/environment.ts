/** The settings as they stand where Vexora is started. */
export type Environment = Readonly<Record<string, string | undefined>>
