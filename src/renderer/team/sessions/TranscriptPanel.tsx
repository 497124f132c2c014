import { Button } from '../../widgets/Button.tsx'
import { useClock } from '../../widgets/clock.ts'
import { useOpenedPanel } from '../../widgets/focus-return.ts'
import { formatRelativeAge } from '../../widgets/formatters.ts'
import { LongText } from '../../widgets/LongText.tsx'
import { TitledPanel } from '../../widgets/TitledPanel.tsx'
import { useTeamScreen, useTeamScreenState } from '../screen/team-context.ts'
import type { TeamScreenState } from '../screen/team-parts.ts'
import styles from './Sessions.module.css'
import { SAMPLE_SESSION } from './sample-session.ts'

export function TranscriptPanel() {
  const transcript = useTeamScreenState((state) => state.transcript)
  return transcript && <Transcript key={transcript.meta.file} {...transcript} />
}

function Transcript({ meta, content }: NonNullable<TeamScreenState['transcript']>) {
  const { state } = useTeamScreen()
  const { file, title, surface, agent, started } = meta
  const isSample = file === SAMPLE_SESSION.meta.file
  const age = useClock(() => (started ? formatRelativeAge(started) : ''))
  const panel = useOpenedPanel()
  const close = () => state.set({ transcript: null })
  return (
    <TitledPanel
      ref={panel}
      tabIndex={-1}
      title={`Transcript: ${title}`}
      meta={[surface, agent, age].filter(Boolean).join(' · ')}
      tools={<Button onClick={close}>Close</Button>}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        close()
      }}
    >
      {isSample && (
        <p className={styles.note}>
          <em>Sample</em> Sample transcript — close a real agent chat and it lands here.
        </p>
      )}
      <div className={styles.transcript}>
        <LongText label={title} text={content} />
      </div>
    </TitledPanel>
  )
}
