import { Check } from 'lucide-react'
import { useState } from 'react'
import { useClaudeAuthStatus } from '../../agents/sign-in/claude-auth.ts'
import { OSKIN_PORTRAIT_URL } from '../../personas/portraits.ts'
import { Button } from '../../widgets/Button.tsx'
import { CopyContentButton } from '../../widgets/CopyContentButton.tsx'
import { ErrorNote } from '../../widgets/Note.tsx'
import { Spinner } from '../../widgets/Spinner.tsx'
import { installedProgram } from '../../workbench/install-command.ts'
import { enterLabel } from './choices.ts'
import styles from './FirstLightStep.module.css'
import { Buttons, NextButton, OnboardingGuideLine, useWizard, useWizardState } from './parts.tsx'
import { FolderError } from './WorkspaceStep.tsx'
import type { SetupRunState } from './wizard-state.ts'

/** The agent sets the folder up before the operator's eyes. */
export function FirstLightStep() {
  const run = useWizardState((state) => state.run)
  switch (run.kind) {
    case 'none':
      return <NoFolder />
    case 'launching':
      return <Spinner label="Opening Claude Code in your workspace…" />
    case 'running':
      return <Running {...run} />
    case 'by-hand':
      return <ByHand {...run} />
    case 'folder-gone':
      return <FolderGone />
    case 'connected':
      return <Connected {...run} />
  }
}

function NoFolder() {
  const { finish } = useWizard()
  return (
    <>
      <OnboardingGuideLine>
        No folder is connected yet, so there's nothing to wire. Connect one anytime from the
        workspace switcher; I'll take it from there.
      </OnboardingGuideLine>
      <Buttons>
        <NextButton onClick={() => finish({ withoutWorkspace: true })}>Enter Orrelin OS</NextButton>
      </Buttons>
    </>
  )
}

function Running({ hasEnded }: Extract<SetupRunState, { kind: 'running' }>) {
  const { finish } = useWizard()
  const [isRawShown, setIsRawShown] = useState(false)
  return (
    <>
      <OnboardingGuideLine>
        {hasEnded
          ? "Claude Code is done, but your workspace hasn't reported back. I'm still watching; you can enter and carry on."
          : "Wiring your workspace — this takes about a minute. I'll bring you in when it's done."}
      </OnboardingGuideLine>
      <Activity isOver={hasEnded} />
      <p className={styles.aside}>
        This runs in <em>your own</em> Claude Code, inside your folder — you don't have to watch it.
      </p>
      <Buttons>
        {hasEnded && <NextButton onClick={() => finish()}>Enter Orrelin OS</NextButton>}
        <Button look="quiet" aria-expanded={isRawShown} onClick={() => setIsRawShown(!isRawShown)}>
          {isRawShown ? 'Hide raw output' : 'Show raw output'}
        </Button>
      </Buttons>
      {isRawShown && <RawOutput />}
    </>
  )
}

function Activity({ isOver }: { isOver: boolean }) {
  const activity = useWizardState((state) => state.activity)
  const shown =
    activity.length > 0 ? activity : [{ id: 0, icon: 'read', text: 'Reading your folder…' }]
  const current = isOver ? null : shown.at(-1)
  return (
    <div className={styles.activity}>
      <ul aria-live="polite">
        {shown.map((item) => (
          <li
            key={item.id}
            data-icon={item.icon}
            aria-current={item === current ? 'step' : undefined}
          >
            {item === current ? <i /> : <Check aria-label="done" />}
            {item.text}
          </li>
        ))}
      </ul>
    </div>
  )
}

function RawOutput() {
  const output = useWizardState((state) => state.rawOutput)
  return <pre className={styles.text}>{output || 'Waiting for output…'}</pre>
}

function ByHand({ prompt, problem }: Extract<SetupRunState, { kind: 'by-hand' }>) {
  const { run } = useWizard()
  const root = useWizardState((state) => state.workspaceRoot)
  const { status } = useClaudeAuthStatus()
  return (
    <>
      <OnboardingGuideLine>
        I couldn't launch Claude Code from here. Run it your way; I'm watching for the result.
      </OnboardingGuideLine>
      {problem && <ErrorNote message={`Claude Code said: ${problem}`} />}
      <p>
        Open a terminal in <code>{root}</code>, run{' '}
        <code>{installedProgram('claude', status?.path ?? '')}</code>, and paste this prompt:
      </p>
      <pre className={styles.text}>{prompt || 'Generating the setup prompt…'}</pre>
      <Buttons>
        <CopyContentButton
          look="plain"
          label="Copy prompt"
          copiedLabel="Copied"
          tooltip="Copy prompt"
          disabled={!prompt}
          onCopy={async () => {
            await navigator.clipboard.writeText(prompt)
            run.promptCopied()
          }}
        />
        <Spinner label="Watching your workspace for the connection event…" />
      </Buttons>
      <EnterAnyway />
    </>
  )
}

function FolderGone() {
  const { run, chooseFolder } = useWizard()
  const root = useWizardState((state) => state.workspaceRoot)
  const isInstalling = useWizardState((state) => state.isInstalling)
  return (
    <>
      <OnboardingGuideLine>
        I can't open <code>{root}</code> any more. Bring it back, for instance by connecting its
        drive, or choose another folder.
      </OnboardingGuideLine>
      <Buttons>
        <NextButton disabled={isInstalling} onClick={run.begin}>
          Try again
        </NextButton>
        <Button disabled={isInstalling} onClick={chooseFolder}>
          {isInstalling ? 'Installing…' : 'Choose another folder…'}
        </Button>
      </Buttons>
      <FolderError />
      <EnterAnyway />
    </>
  )
}

/** Lets the operator go on though no agent has set the folder up. */
function EnterAnyway() {
  const { finish } = useWizard()
  return (
    <>
      <p className={styles.aside}>
        This can wait: "Replay onboarding" in Settings brings you back to it.
      </p>
      <Buttons>
        <NextButton onClick={() => finish()}>Enter Orrelin OS</NextButton>
      </Buttons>
    </>
  )
}

function Connected({ title, body }: Extract<SetupRunState, { kind: 'connected' }>) {
  const { finish } = useWizard()
  const { name, firstTask } = useWizardState((state) => state.answers)
  const caller = name?.trim()
  return (
    <section className={styles.connected} aria-live="polite">
      <h1>{caller ? `${caller}, your workspace is connected` : 'Your workspace is connected'}</h1>
      <div className={styles.event}>
        <img src={OSKIN_PORTRAIT_URL} alt="Oskin" />
        <div>
          <strong>{title}</strong>
          <p>{body}</p>
        </div>
      </div>
      <NextButton onClick={() => finish()}>{enterLabel(firstTask)}</NextButton>
    </section>
  )
}
