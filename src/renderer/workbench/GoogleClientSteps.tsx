import type { MissingGoogleClient } from '../../shared/google.ts'
import { kelvoOS } from '../bridge.ts'
import { Button } from '../widgets/Button.tsx'
import { CommandBlock } from '../widgets/CommandBlock.tsx'
import styles from './GoogleClientSteps.module.css'

const CONSOLE = 'https://console.cloud.google.com/apis/credentials'

/** How to create the Google client that the command for connecting an account needs. */
export function GoogleClientSteps({ client }: { client: MissingGoogleClient }) {
  return (
    <>
      <ol className={styles.steps}>
        <li>At console.cloud.google.com, create a project.</li>
        <li>Enable the APIs of Gmail, Calendar and Tasks there.</li>
        <li>Under "Audience", add yourself to the test users, unless it is internal.</li>
        <li>Create an OAuth client of the type "Desktop app" and download its JSON file.</li>
        <li>Save that file under this name. Make its folder if there is none:</li>
      </ol>
      <CommandBlock command={client.file} tooltip="Copy file name" />
      <Button onClick={() => void kelvoOS.openExternalUrl(CONSOLE).catch(() => {})}>
        Open Google's console
      </Button>
    </>
  )
}

/** Why the Google client still counts as missing: its file is absent or incomplete. */
export function missingClientText({ file, exists }: MissingGoogleClient): string {
  return exists
    ? `${file} is there, but names no complete Google client for mail. Download it from the console once more.`
    : `There is no file ${file} yet.`
}
