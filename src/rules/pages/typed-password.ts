/**
 * Some users write their password into what they ask for. Nobody who works on it needs it, as passwords are typed in the
 * page. "Reset my password today" has none: a password is told from a word by its digits or signs.
 * That of a wireless network is there to be handed on.
 */
export function withoutPassword(text: string): string {
  return text.replace(typedPassword, (found, before: string, value: string) =>
    isWordOrAddress.test(value) ? found : `${before}••••••`,
  )
}

const typedPassword =
  /((?<!\p{L}|(?:wi-?fi|wlan|network|guest)[\s-])(?:password|passwort|kennwort|contraseña|mot de passe|密码(?:是)?)(?:\s*[:=：]\s*|\s+(?:is|ist|lautet|es|est)[:\s]\s*|\s+|(?<=[码是]))["'“„«]?)([^\s"'“”„«»,;，。；]{5,})/giu
const isWordOrAddress =
  /^(?:[^\d#$%&*+=@^_~]+|\d[\d.:/-]*|https?:\/\/\S+|(?:[\w-]+\.)+\p{L}{2,}(?:[/:?]\S*)?[.!?]?|\S+@[\w-]+\.[\w.-]+)$/iu
