interface TourStep {
  title: string
  intro: string
  layers?: readonly { tag: string; tone: 'enforced' | 'declared' | 'asserted'; text: string }[]
}

export const SECURITY_TOUR_STEPS: readonly [TourStep, ...TourStep[]] = [
  {
    title: 'Three layers of trust',
    intro:
      'This tab never claims more than it checks. Every status says how it is known, and there are three ways.',
    layers: [
      {
        tag: 'Enforced in code',
        tone: 'enforced',
        text: 'Every file and terminal request is held to approved folders, commands to an allowlist, and logs and transcripts are redacted. This is at work as the app runs.',
      },
      {
        tag: 'Declared by your Core',
        tone: 'declared',
        text: 'The hard rules of your security canon and the human gates of your registry, read live from files that you own and edit.',
      },
      {
        tag: 'Asserted by design',
        tone: 'asserted',
        text: 'Local first, without telemetry, and with the optional team store as the only lane off this machine. A claim of the design: it is labelled “asserted” and never shown as a green measurement.',
      },
    ],
  },
  {
    title: 'Where it lives',
    intro:
      'Whatever this tab shows comes from a real file of your connected Core. You can copy its path, or reveal it when it lies inside an approved folder.',
  },
  {
    title: 'Your first action',
    intro:
      'Open your security canon and read it right here. On a fresh install you see the 3 hard rules and 4 human gates that ensureLocalCore wrote: a start that is meant to be edited, not proof of a hardened setup.',
  },
]
