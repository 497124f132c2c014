import type { SkillGovernanceRow } from '../../../shared/skills/governance.ts'
import { SKILL_DRIFT, shaLabel, skillForgeStampLabel } from './report-rules.ts'
import styles from './SkillTable.module.css'

interface SkillTableProps {
  skills: readonly SkillGovernanceRow[]
  hasRegistry: boolean
}

export function SkillTable({ skills, hasRegistry }: SkillTableProps) {
  return (
    <table className={styles.table}>
      <thead>
        <tr>
          <th>Skill</th>
          <th>Owner</th>
          <th>Forge</th>
          {hasRegistry && <th>Drift</th>}
          {hasRegistry && <th>Sha (actual vs registry)</th>}
        </tr>
      </thead>
      <tbody>
        {skills.map((skill) => (
          <SkillRow key={`${skill.owner}/${skill.name}`} skill={skill} hasRegistry={hasRegistry} />
        ))}
      </tbody>
    </table>
  )
}

function SkillRow({ skill, hasRegistry }: { skill: SkillGovernanceRow; hasRegistry: boolean }) {
  const { name, owner, forge, drift, canonicalRel } = skill
  const { label, tone } = SKILL_DRIFT[drift]
  return (
    <tr data-drifted={drift === 'drifted' || drift === 'missing-canonical'}>
      <td>
        <strong>{name}</strong> <HeldBadge {...skill} />
      </td>
      <td>{owner}</td>
      <td
        title={
          forge.refreshed
            ? `Refreshed: ${forge.refreshed}`
            : 'Parsed from the SKILL.md footer (best-effort)'
        }
      >
        {skillForgeStampLabel(skill)}
      </td>
      {hasRegistry && (
        <td>
          <span className={styles.badge} data-tone={tone}>
            {label}
          </span>
        </td>
      )}
      {hasRegistry && (
        <td title={canonicalRel}>
          <code>{shaLabel(skill)}</code>
        </td>
      )}
    </tr>
  )
}

function HeldBadge({ held, heldShipCopyStale }: SkillGovernanceRow) {
  if (!held) return null
  const [text, tip] = heldShipCopyStale
    ? [
        'HELD · stale copy',
        'Held from shipping (manualReview), and a stale pre-hold ship-copy is still on disk — known residual awaiting a human call.',
      ]
    : ['HELD', 'Held from shipping (manualReview hold in skills-scrub-overrides.json).']
  return (
    <span title={tip} className={styles.badge} data-tone="warn">
      {text}
    </span>
  )
}
