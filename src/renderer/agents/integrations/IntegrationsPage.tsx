import { useEffect, useMemo } from 'react'
import { kelvoOS } from '../../bridge.ts'
import { AGENT_PERSONAS } from '../../personas/catalogue.ts'
import { personaTextColor } from '../../personas/find-persona.ts'
import { classNames } from '../../widgets/class-names.ts'
import { Page } from '../../widgets/Page.tsx'
import { ShellIcon } from '../../workbench/ShellIcon.tsx'
import { useStore } from '../../workbench/store.ts'
import { useRequest } from '../../workbench/use-request.ts'
import { storedAgentStates } from '../state/agent-states.ts'
import styles from './IntegrationsPage.module.css'
import { buildIntegrationCards } from './integration-cards.ts'

export function IntegrationsPage() {
  const states = useStore(storedAgentStates)
  const { value, refresh } = useRequest('integration-status', () => kelvoOS.integrationStatus())
  const detected = value?.status

  useEffect(() => {
    const onFocus = () => void refresh()
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [refresh])

  const cards = useMemo(
    () => buildIntegrationCards(AGENT_PERSONAS, states, detected ?? {}),
    [states, detected],
  )
  const links = cards.flatMap((card) => card.agents)
  const live = links.filter((agent) => agent.connected).length

  return (
    <Page
      className="panel-page integrations-page"
      title="Integrations"
      lead="Service connections available to the Orrelin Order. Keys stay outside the app; this view mirrors agent setup state."
      actions={
        <dl className={styles.counters}>
          <Counter value={cards.length} label="services" />
          <Counter value={live} label="connected" className={styles.live} />
          <Counter value={links.length} label="agent links" />
        </dl>
      }
    >
      <ul className={styles.cards}>
        {cards.map((card) => {
          const count = card.agents.filter((agent) => agent.connected).length
          return (
            <li
              key={card.id}
              className={classNames(
                'integration-card',
                count > 0 && 'connected',
                count > 0 && styles.connected,
              )}
            >
              <ShellIcon name="integrations" />
              <h2>{card.label}</h2>
              <small>
                {count}/{card.agents.length} connected
              </small>
              <p>{card.description}</p>
              <div className={styles.agents}>
                {card.agents.map((agent) => (
                  <span
                    key={agent.id}
                    className={agent.connected ? 'connected' : undefined}
                    data-connected={agent.connected}
                    style={{ color: personaTextColor(agent.id) }}
                  >
                    {agent.name}
                  </span>
                ))}
              </div>
            </li>
          )
        })}
      </ul>
      {live === 0 && <p className={styles.none}>No integrations are connected yet.</p>}
    </Page>
  )
}

function Counter(props: { value: number; label: string; className?: string }) {
  return (
    <div className={props.className}>
      <dt>{props.label}</dt>
      <dd>{props.value}</dd>
    </div>
  )
}
