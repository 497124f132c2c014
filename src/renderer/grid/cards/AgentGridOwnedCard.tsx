import { memo } from 'react'
import { isAgentPreset } from '../../../shared/terminals/agent-presets.ts'
import { ScreenBoundary } from '../../workbench/lazy-screen.tsx'
import type { GridOwnedCard } from '../grid-state.ts'
import { mismatch, statusText } from '../rules/card-texts.ts'
import { startsPersistent } from '../rules/spawning.ts'
import { childrenOfOwned } from '../rules/subagents.ts'
import { useGrid, useGridState } from '../use-grid.ts'
import { PresetBadge } from './badges.tsx'
import styles from './Card.module.css'
import { CardFrame } from './CardFrame.tsx'
import { CardHead, Chip, PriorChip } from './CardHead.tsx'
import { CardTerminal } from './card-terminal.ts'
import { SubagentStrip } from './SubagentStrip.tsx'

interface OwnedCardProps {
  cardKey: string
  /** Keys act on the grid. */
  active: boolean
  /** False for the card of a folder that isn't shown. */
  isDrawn: boolean
  visible: boolean
}

/** A session that the grid holds: it can be typed into, and ends with its card. */
export const AgentGridOwnedCard = memo(function AgentGridOwnedCard(props: OwnedCardProps) {
  const { cardKey, active, isDrawn, visible } = props
  const { sessions } = useGrid()
  const card = useGridState(({ owned }) => owned.find(({ key }) => key === cardKey))
  const isSelected = useGridState(({ selected }) => selected === cardKey)
  const prior = useGridState(({ priorCounts }) => priorCounts[card?.sessionId ?? ''])
  const chip = useGridState((state) => card && mismatch(state, card.persistent))
  const subagents = useGridState((state) => (card ? childrenOfOwned(state, card) : []))
  const scope = useGridState(({ root }) => root)
  const persistent = useGridState((state) => card && startsPersistent(state, card.root))
  if (!card) return null
  const isRunning = card.status === 'running'

  return (
    <CardFrame
      cardKey={cardKey}
      sessionId={card.sessionId ?? cardKey}
      name={card.title}
      isHidden={!isDrawn}
      isDimmed={!isRunning}
      isResizable
      takesKeys
    >
      <CardHead
        badge={<PresetBadge preset={card.presetId} />}
        title={card.title}
        tip={scope ?? undefined}
        chips={
          <>
            {card.role && <Chip label={card.role} />}
            {chip && <Chip {...chip} />}
            <PriorChip count={prior} />
          </>
        }
        status={statusText(card)}
        tone={isRunning ? 'running' : 'finished'}
        session={{
          key: cardKey,
          closeLabel: isRunning ? 'End session' : 'Dismiss',
          onClose: () => sessions.close(cardKey),
        }}
      />
      <SubagentStrip subagents={subagents} />
      <div className={styles.body}>
        <ScreenBoundary>
          <CardTerminal
            embedded
            active={active && isSelected}
            visible={visible && isDrawn}
            cwd={card.root ?? undefined}
            onSession={(id) => sessions.started(cardKey, id)}
            onNotStarted={() => sessions.notStarted(cardKey)}
            onExit={(id, exitCode) => sessions.ended(cardKey, id, exitCode)}
            {...(card.isAttached
              ? { attachSessionId: card.sessionId }
              : { ...startOf(card), persistent })}
          />
        </ScreenBoundary>
      </div>
    </CardFrame>
  )
})

function startOf({ presetId, title }: GridOwnedCard) {
  return {
    autoStart: true,
    execPreset: isAgentPreset(presetId) ? presetId : undefined,
    sessionContext: { surface: 'grid', title, source: 'orrelin-os-agent-grid' },
  }
}
