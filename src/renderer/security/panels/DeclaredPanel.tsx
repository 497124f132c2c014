import { Button } from '../../widgets/Button.tsx'
import { TitledPanel } from '../../widgets/TitledPanel.tsx'
import { useSecurityPage } from '../page-context.ts'
import { SecurityExpandRow } from '../parts/ExpandRow.tsx'
import { SecurityPanelHelpPopover } from '../parts/HelpPopover.tsx'
import { SecurityPathChip } from '../parts/PathChip.tsx'
import { ProvenancePill } from '../parts/ProvenancePill.tsx'
import styles from './Panels.module.css'

interface DeclaredPanelProps {
  panel: 'gates' | 'rules'
  title: string
  meta: string
  file: 'registry' | 'canon'
  /** What the Core declares; undefined without a posture. */
  texts: readonly string[] | undefined
  /** Said when it declares nothing. */
  none: string
  explain: (text: string) => string
  footnote?: string
}

/** Texts of the Core that the app shows and doesn't enforce, each with its place in the file. */
function DeclaredPanel(props: DeclaredPanelProps) {
  const { panel, title, meta, file, texts, none, explain, footnote } = props
  const { isFirstLoad, openSource, canonPath, registryPath } = useSecurityPage()
  const path = file === 'canon' ? canonPath : registryPath
  const nothing = texts ? none : `Posture not loaded — the ${file} was not read.`
  const item = panel === 'gates' ? 'gate' : 'rule'
  return (
    <TitledPanel
      title={title}
      meta={meta}
      data-panel={panel}
      tools={
        <>
          <Button
            look="quiet"
            title={
              file === 'canon'
                ? 'Open the canon drawer'
                : 'Open agents/registry.json in the source drawer'
            }
            data-call={file}
            onClick={() => openSource({ file })}
          >
            View {file} source
          </Button>
          <SecurityPanelHelpPopover panel={panel} path={path} />
        </>
      }
    >
      {!texts?.length && <p className={styles.muted}>{isFirstLoad ? 'Loading…' : nothing}</p>}
      <div>
        {texts?.map((text, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the Core may declare a text twice.
          <SecurityExpandRow key={`${text} ${index}`} summary={text}>
            <div className={styles.tools}>
              {path && (
                <SecurityPathChip path={path} label={file === 'canon' ? 'Canon' : 'Registry'} />
              )}
              <Button
                title={`Open the ${file} and highlight this ${item}`}
                onClick={() => openSource({ file, highlight: text })}
              >
                Locate in source
              </Button>
              <ProvenancePill
                kind="measured"
                title={`Text read live from the ${file} this posture load`}
              />
              <ProvenancePill
                kind="not-monitored"
                title={`Compliance with this ${item} is not monitored by this app — it is declared by your Core and honored by agent workflows`}
              />
            </div>
            <p>{explain(text)}</p>
          </SecurityExpandRow>
        ))}
      </div>
      {footnote && <small className={styles.fine}>{footnote}</small>}
    </TitledPanel>
  )
}

export function HumanGatesPanel() {
  const { posture } = useSecurityPage()
  return (
    <DeclaredPanel
      panel="gates"
      title="Human Gates"
      meta="actions that pause for a human"
      file="registry"
      texts={posture?.humanGates}
      none="No human gates declared in agents/registry.json."
      explain={(gate) =>
        `Agent workflows pause for a human before “${gate}” actions. This app displays the declaration; the pause itself happens in your Core’s workflows.`
      }
      footnote="Declared by your Core’s registry and honored by agent workflows — displayed here, not enforced by this app."
    />
  )
}

export function HardRulesPanel() {
  const { posture } = useSecurityPage()
  return (
    <DeclaredPanel
      panel="rules"
      title="Hard Rules"
      meta={posture?.lastReviewed ? `reviewed ${posture.lastReviewed}` : 'canon'}
      file="canon"
      texts={posture?.hardRules}
      none="No hard rules parsed from the canon — open the canon source to inspect it."
      explain={() =>
        'Parsed from the “## Hard rules” section of the canon on the last posture load. The rule text is what your Core declares; whether it is followed is not something this app measures.'
      }
    />
  )
}
