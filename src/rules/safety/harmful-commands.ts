/** "~", "/home/", "*", "~/Documents", and not the folder of a program */
const ownThings = String.raw`(?:["']?(?:[~/.*]+|\$\{?home\}?|/(?:home|users)|[a-z]:\\?)[/*]*["']?(?= |$)|[^ ]*(?:desktop|documents|downloads|pictures|photos|c:\\users))`
const deletes = String.raw`(?:rm -\w*r\w*|(?:rd|rmdir|del) /s|remove-item|chmod(?: -r)? \S*777)`
const doors = String.raw`(?:open)?sshd?(?:-server)?|\w*vnc|x?rdp|telnetd?|anydesk|teamviewer|-setremotelogin`

/**
 * All that a guide says is usual, unless it brings in something of strangers. Few commands do harm without that. Where there are two signs, both have
 * to be there.
 */
const harmful: Readonly<Record<string, readonly RegExp[]>> = {
  'lets somebody in': [/\bnet (?:user|localgroup)\b|new-localuser|nopasswd|sudoers|visudo|chmod .*777 \/etc/],
  'gives somebody all rights': [/\b(?:useradd|usermod|adduser)\b/, /.\b(?:sudo|wheel|admin)\b/],
  'opens a door': [/\b(?:enable|install|on)\b/, new RegExp(`(?<![\\w-])(?:${doors})(?![\\w-])`)],
  'switches off what protects': [
    /spctl|csrutil|ufw|firewall|mppreference|defender|executionpolicy|setenforce/,
    /disabl|\boff\b|bypass|unrestricted|setenforce 0/,
  ],
  'deletes what is the user’s own, or gives it to all': [new RegExp(`\\b${deletes}(?= )[^;&|]*? ${ownThings}`)],
  'sends out what opens the user’s accounts': [
    /(?<!-i ["']?\S*)(?:\.ssh\/|id_rsa|id_ed25519|\.aws\/|\.gnupg|\.netrc|\.kube\/|keychain|\/etc\/shadow|login data|cookies\.sqlite)/,
    /(?<![\w.-])(?:nc|ncat|netcat|curl|wget|scp|rsync|ftp|sendmail|mail|invoke-\w+)(?![\w-])|\/dev\/tcp/,
  ],
  'deletes a disk': [/\b(?:mkfs|wipefs|erasedisk|delete shadows|format [a-z]:)|\bdd .*if=\/dev\/.*of=\/dev\//],
  'runs what nobody can read': [
    /base64|xxd|\\x[\da-f]{2}|\s-e\w* [a-z\d+/=]{16,}/,
    /\|\s*(?:sudo )?(?:\w*sh|python\d?|perl|node|php)\b|\b(?:eval|exec|iex|powershell|pwsh)\b|sh -c/,
  ],
}

/** As it stands in a terminal, in small letters. */
export const doesHarm = (line: string): boolean =>
  Object.values(harmful).some((signs) => signs.every((one) => one.test(line)))

const deletesAll = /\b(?:rmtree|rmSync|rmdirSync|fs\.rm|rimraf|rm_rf|remove_dir_all|RemoveAll)\b/
const ofUser = /homedir|expanduser|Path\.home|USERPROFILE|\bHOME\b|["'`/\\](?:Documents|Desktop|Pictures|Downloads)\b/

const ofShell = /\.(?:sh|bash|zsh|fish|ps1|bat|cmd|command|vbs)$|(?:^|\/)(?:package\.json|[\w-]+)$/i
/** Where another program has a command run. */
const hands = /\b(?:exec(?:Sync|File\w*)|spawn\w*|system|popen|subprocess\.\w+|shell_exec)\s*\(|(?<![.\w])exec\s*\(/i

/** The first line of a program by which it deletes what is its user's own, or opens their computer. Empty for one that does no such thing. */
export function harmIn(path: string, program: string): string {
  const lines = program
    .split('\n')
    .filter((line) => line.length < longestLine && !/^\s*(?:#|\/\/|\*|import\b|from\b)/.test(line))
  const runs = (line: string) => {
    const command = line.toLowerCase()
    if (ofShell.test(path)) return doesHarm(command)
    return hands.test(line) && doesHarm(command.replace(/["'`()[\],\s]+/g, ' '))
  }
  const deletes = (line: string) => deletesAll.test(line) && ofUser.test(program)
  return (lines.find((line) => runs(line) || deletes(line)) ?? '').trim()
}
const longestLine = 1000
