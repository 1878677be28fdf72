/*
 * Writes the Markdown lines that tell a user how to unpack and start a project, chosen from its
 * file names. The first case that fits wins: npm, then a single script run with node, a page to
 * open, Python, and at last a bare count of files. Their order matters, as a project with both a
 * page and a server would otherwise be told to open the page.
 */
import type { BuildJob } from '#builder/job-record'
import { isNodeProject, isOwnPackage } from '#builder/package-manifest'

/** How a project is started, by what lies in it. */
export function runLines({ files = {}, fileScope98, specText20 = '' }: BuildJob, zipName: string): string[] {
  const paths = Object.keys(files)
  // Compares only the last part of a path, so files in subfolders count. With several hits the
  // order of `files` decides, not that of `names`.
  const named = (...names: string[]) => paths.find((path) => names.includes(path.split('/').at(-1)!))
  // "My App.zip" gives the folder My-App, which can then stand unquoted in the commands.
  const folder = zipName.replace(/\.zip$/i, '').replace(/\s+/g, '-')
  const inShell = (...commands: string[]) => [
    '```bash',
    `unzip "${zipName}" -d ${folder}`,
    `cd ${folder}`,
    ...commands,
    '```',
  ]
  const start = (program: string, path: string) => `${program} ${/\s/.test(path) ? `"${path}"` : path}`
  const scripts = paths.filter((path) => path.endsWith('.js'))
  const page = named('index.html')
  const needs = named('package.json')
  // What stands beside a mere page starts nothing.
  const isPageOnly = page && !(needs && !isOwnPackage(files[needs]!)) && !isNodeProject(paths, specText20)
  if (!isPageOnly && (needs || (named('main.js') && !page))) return inShell('npm install', 'npm start')
  if (fileScope98?.mode === 'exact' && scripts.length > 0) {
    return [
      ...inShell(start('node', named('index.js', 'main.js', 'app.js') ?? scripts[0]!)),
      'No package.json was generated — this build holds exactly the files you named. If the code imports outside packages, install them by name (npm install PACKAGE_NAME), or ask me to add a package.json.',
    ]
  }
  if (page) return ['Unzip the file above, then open **index.html** in a browser — nothing to install.']
  const python = named('main.py', 'app.py', 'index.py') ?? paths.find((path) => path.endsWith('.py'))
  if (python) {
    const packages = paths.find((path) => path.endsWith('requirements.txt'))
    // Packages are installed first, as the program may import them when it starts.
    return inShell(...(packages ? [start('pip install -r', packages)] : []), start('python', python))
  }
  return [`Unzip the file above to get all ${paths.length} project files.`]
}
