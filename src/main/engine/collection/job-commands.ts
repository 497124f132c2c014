import { nameKey } from '../../../shared/hyphenate.ts'
import { codeIn, stripMd } from '../../../shared/schedules/inline-markdown.ts'

/** A script and what it is started with. */
export interface JobCommand {
  /** The script's name without folder and extension, to compare. */
  name: string
  /** The script's path below the `scripts` folder, if it lies in one. */
  path: string
  args: string[]
}

/** What a script's file ends in, as a regular expression. */
export const SCRIPT_ENDING = String.raw`\.(?:sh|[cm]?js|ts|py|rb|php)(?![\w-])`
const PATH_SIGN = String.raw`[\p{L}\p{M}\p{N}_.~/-]`
/** The lookbehind has each path tried once, not again from each of its characters. */
const SCRIPT = new RegExp(
  String.raw`(^|\b(?:bash|sh|zsh|node|python3?|php)\s+)?(?<!${PATH_SIGN})(${PATH_SIGN}+)${SCRIPT_ENDING}`,
  'gu',
)
const END_OF_COMMAND = /[、。|&;]|\d?[<>]|[,:.)](?:\s|$)/

/** The scripts that a job's description names: in backticks, else in the middle of a sentence. */
export function commandsIn(description: string): JobCommand[] {
  const quoted = codeIn(description).flatMap((line) => scriptsIn(line, true))
  return quoted.length > 0 ? quoted : scriptsIn(stripMd(description), false)
}

/** The first script that a command line starts. */
export function commandOf(line: string): JobCommand | undefined {
  return scriptsIn(line, true)[0]
}

/** In a sentence, the words after a script are no arguments unless a command stands there. */
function scriptsIn(text: string, isCommandLine: boolean): JobCommand[] {
  return [...text.matchAll(SCRIPT)].map((match) => {
    const [found, start, file = ''] = match
    const path = `/${file.replace(/^.*scripts\//, '/')}`
    const [rest = ''] = text.slice(match.index + found.length).split(END_OF_COMMAND, 1)
    const words = rest.normalize('NFC').replace(/["']/g, '').split(/\s+/).filter(Boolean)
    return {
      name: nameKey(path.slice(path.lastIndexOf('/'))),
      path,
      args: isCommandLine || start !== undefined ? words : [],
    }
  })
}

/** The least fit of commands that don't contradict each other. */
export const POSSIBLE_FIT = 2
const DOUBTFUL_FIT = 1
const NO_FIT = 0

/** How well the command of a job fits that of a run. The best fit tells whose run it was. */
export function commandFit(job: JobCommand, run: JobCommand): number {
  if (job.name !== run.name || !isSamePath(job.path, run.path)) return NO_FIT
  const differing = run.args.findIndex((arg, index) => arg !== job.args[index])
  const shared = differing < 0 ? run.args.length : differing
  const [isAllOfJob, isAllOfRun] = [job, run].map(({ args }) => args.length === shared)
  // Either may have more arguments: runs add a date or an id, and some name the script alone.
  if (!isAllOfJob && !isAllOfRun) return DOUBTFUL_FIT + shared / (shared + 1)
  return POSSIBLE_FIT + shared + (isAllOfJob && isAllOfRun ? 0.5 : 0)
}

/** Whether both give the script the same arguments, and at least one. */
export function startsAlike(job: JobCommand, run: JobCommand): boolean {
  return run.args.length > 0 && commandFit(job, run) > POSSIBLE_FIT + run.args.length
}

/** Whether both may be the same file: one path may begin in a folder further up. */
function isSamePath(a: string, b: string): boolean {
  return a.endsWith(b) || b.endsWith(a)
}
