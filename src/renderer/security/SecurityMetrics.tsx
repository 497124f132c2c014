import type { ReactNode } from 'react'
import { useClock } from '../widgets/clock.ts'
import { MetricTile } from '../widgets/MetricTile.tsx'
import styles from './Metrics.module.css'
import { formatAgeSince } from './model/age.ts'
import type { SecurityPanelId } from './model/panels.ts'
import {
  countCoverage,
  NETWORK_MONITOR_NOTE,
  type Provenance,
  phiStateOf,
} from './model/provenance.ts'
import { useSecurityPage } from './page-context.ts'
import { ProvenancePill } from './parts/ProvenancePill.tsx'

interface SecurityMetricDef {
  label: string
  value: string
  tone: 'ok' | 'warn' | 'bad' | 'neutral'
  provenance: Provenance
  panel: SecurityPanelId
  /** Behind the label, for screen readers. */
  spoken: string
}

/** The five figures that sum the page up. `loadedAt` is when the posture was loaded. */
export function SecurityMetrics({ loadedAt }: { loadedAt: number | null }) {
  const { posture, security, auditRows } = useSecurityPage()
  const asOf = useClock(() => (loadedAt === null ? '' : `as of ${formatAgeSince(loadedAt)}`))
  const isFeedSet = posture?.releaseIntegrity.updateFeedConfigured ?? security.updateFeedConfigured
  const probes = posture?.credentialSources
  const present = probes?.filter((probe) => probe.present).length
  const credentials = probes ? `${present}/${probes.length}` : '—'
  const isLocal = security.localFirst ? 'yes' : 'no'
  const telemetry = security.telemetry ? 'on' : 'off'
  const feed = isFeedSet ? 'set' : 'missing'
  const claim = 'design assertion, not live-measured by this app'
  const metrics: SecurityMetricDef[] = [
    {
      label: 'Local First',
      value: isLocal,
      tone: security.localFirst ? 'neutral' : 'bad',
      provenance: 'asserted',
      panel: 'hardening',
      spoken: `${isLocal} — ${claim}`,
    },
    {
      label: 'Telemetry',
      value: telemetry,
      tone: security.telemetry ? 'bad' : 'neutral',
      provenance: 'asserted',
      panel: 'hardening',
      spoken: `${telemetry} — ${claim}`,
    },
    {
      label: 'Update Feed',
      value: feed,
      tone: isFeedSet ? 'ok' : 'warn',
      provenance: 'measured',
      panel: 'release',
      spoken: `${feed} — measured from updater configuration`,
    },
    {
      label: 'Credential Sources',
      value: credentials,
      tone: probes ? (probes.every(({ risk }) => risk === 'ok') ? 'ok' : 'warn') : 'neutral',
      provenance: 'measured',
      panel: 'credentials',
      spoken: `${credentials} present — measured by file-presence probes`,
    },
    {
      label: 'Audit Rows',
      value: auditRows.value,
      tone: auditRows.hasRows ? 'ok' : 'warn',
      provenance: 'measured',
      panel: 'audit',
      spoken: auditRows.sentence,
    },
  ]
  return (
    <div className={styles.metrics}>
      {metrics.map((metric) => (
        <SecurityMetricTile
          key={metric.label}
          metric={metric}
          asOf={metric.provenance === 'measured' ? asOf : ''}
        />
      ))}
    </div>
  )
}

function SecurityMetricTile({ metric, asOf }: { metric: SecurityMetricDef; asOf: string }) {
  const { focusPanel } = useSecurityPage()
  const { label, value, tone, provenance, panel, spoken } = metric
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div role="group" aria-label={[`${label}: ${spoken}`, asOf].filter(Boolean).join(', ')}>
      <button
        type="button"
        title={`Show the source panel for ${label}`}
        onClick={() => focusPanel(panel)}
      >
        <MetricTile label={label} value={value} tone={tone} />
      </button>
      <footer>
        <ProvenancePill kind={provenance} />
        {asOf && <small>{asOf}</small>}
      </footer>
    </div>
  )
}

/** How much of the page is measured at all. */
export function MonitoringCoverageStrip(): ReactNode {
  const { posture, focusPanel } = useSecurityPage()
  if (!posture) return null
  const counts = countCoverage(posture.credentialSources.length, phiStateOf(posture))
  const unmonitored = counts['not-monitored']
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div role="group" aria-label="Monitoring coverage" className={styles.coverage}>
      Monitoring coverage:
      <ProvenancePill kind="measured" label={`${counts.measured} measured`} />
      <ProvenancePill
        kind="asserted"
        label={`${counts.asserted} asserted`}
        title={NETWORK_MONITOR_NOTE}
      />
      {unmonitored > 0 ? (
        <button
          type="button"
          title="Show the first panel whose check does not run on this Core"
          onClick={() => focusPanel('phi')}
        >
          {unmonitored} not monitored
        </button>
      ) : (
        <ProvenancePill kind="not-monitored" label="0 not monitored" />
      )}
      <small>coverage of monitoring, not a measure of safety</small>
    </div>
  )
}
