import { basename } from 'node:path'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { SITE_DEFAULTS } from '../../application/core/site-config.ts'
import { readText } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import { listFiles } from '../core/reading.ts'
import { slugOf, slugsOverlap } from '../core/slugs.ts'
import { extractPathRefs } from './references.ts'

/** A definition of a background job ("plist"). */
export interface JobFile {
  path: string
  label: string
  programArguments: string[]
}

const PROGRAM_ARGUMENT = /^(?:\/|[\w.-]+\/|(?:node|bash|zsh)$|python|brackwell)/
const [labelSegment = ''] = SITE_DEFAULTS.launchdLabelPrefixes[0]!.split('.')

export function discoverJobFiles(frame: EngineFrame): JobFile[] {
  return ['scripts', 'kelvo']
    .flatMap((folder) => listFiles(frame.locate(folder), 1))
    .filter((file) => file.endsWith('.plist'))
    .map((path) => {
      const texts = stringElements(readText(path) ?? '')
      return {
        path,
        label:
          texts.find((text) => text.startsWith(`${labelSegment}.`)) ?? basename(path, '.plist'),
        programArguments: texts.filter((text) => PROGRAM_ARGUMENT.test(text)),
      }
    })
}

function stringElements(plist: string): string[] {
  return [...plist.matchAll(/<string>([^<]*)<\/string>/g)].map(([, content = '']) =>
    content.trim().replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&'),
  )
}

export function jobRunsAutomation(job: JobFile, item: ScheduleItem): boolean {
  const references = extractPathRefs(item.purpose).map((reference) => slugOf(basename(reference)))
  const programs = job.programArguments.map((argument) => slugOf(basename(argument)))
  const label = slugOf(job.label)
  return (
    references.some((reference) => reference !== '' && programs.includes(reference)) ||
    slugsOverlap(slugOf(item.name), label) ||
    references.some((reference) => reference.length > 6 && label.includes(reference))
  )
}
