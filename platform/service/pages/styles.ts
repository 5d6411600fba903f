// How the service's own pages look: a sheet of paper on a screen, and plain paper when printed.

import { ACCENT } from './accent.ts'

/**
 * Dresses these pages in layers whose order matters: common rules, then narrow screens, then
 * print, where later rules win over earlier ones of equal weight. `.screen-only` and `.paper-only`
 * swap places in print; `.for-client` and `.for-workshop` set the two sheets apart. This is a
 * template string, so CSS escapes need a doubled backslash. In print, an unseen block reserves a
 * long room's beginning, and an equal negative margin draws the content back over it: for a
 * client, a large plan with pictures takes 26 + 6 + 18 = 50em, capped at 100vh.
 */
export const STYLES = `${ACCENT}
:root { --accent: #1565c0; --page: #f3f6fa; --text: #14213a; --muted: #56657d;
  --line: color-mix(in srgb, var(--text) 14%, #fff); color-scheme: light; }
* { box-sizing: border-box; }
body { margin: 0; padding: 24px 16px 48px; background: var(--page); color: var(--text);
  font: 16px/1.5 "Golos Text Variable", system-ui, -apple-system, "Segoe UI", Roboto, sans-serif; }
h1, h2, p, dl { margin: 0; }
h1 { font-size: 1.75em; line-height: 1.2; text-wrap: balance; }
h2 { font-size: 1.25em; line-height: 1.3; }
a { color: var(--accent-text); }
.sheet { max-width: 860px; margin: 0 auto; padding: 32px; background: #fff; border-radius: 16px;
  overflow-wrap: anywhere; }
:is(.sheet, .ending) > * + * { margin-top: 24px; }
.sheet > header > * + * { margin-top: 6px; }
.sheet > header p { text-wrap: balance; }
section > h2 + p { margin-top: 6px; }
section > p + * { margin-top: 12px; }
.above-sheet { display: flex; flex-wrap: wrap; align-items: center; justify-content: flex-end; gap: 8px 24px;
  max-width: 860px; margin: 0 auto 16px; }
.above-sheet a { padding: 12px 0; }
.notice { justify-content: start; padding: 12px 32px; border-radius: 10px; background: #fff; }
.message { max-width: 480px; margin-top: 10vh; }
.muted { color: var(--muted); }
.warning { color: #8f5a06; }
.branding { display: flex; gap: 16px; align-items: center; }
.branding img { max-width: min(160px, 100%); max-height: 80px; }
.branding p { white-space: pre-line; color: var(--muted); font-size: 0.875em; }
.branding a { padding: 4px 0; } /* Large enough for a finger; the line stays as high. */
.room h2 { padding-top: 24px; border-top: 1px solid var(--line); }
.room > * + *, .about > * + *, .about + * { margin-top: 12px; }
.plan { display: flex; flex-wrap: wrap; gap: 16px 32px; align-items: center; }
.plan svg { display: block; width: 280px; max-width: 100%; max-height: 260px; }
.paper-only { display: none; }
.plan dl { display: grid; grid-template-columns: auto auto; gap: 4px 16px; }
.for-workshop .plan svg { width: 440px; max-height: 400px; }
.for-workshop .plan dl { flex: 1 1 200px; grid-template-columns: auto 1fr; }
.plan dd { margin: 0; font-weight: 600; }
.sizes { display: grid; grid-template-columns: auto 1fr; gap: 4px 16px; font-variant-numeric: tabular-nums; }
.sizes dt { color: var(--muted); }
.sizes dd { margin: 0; }
.notes { white-space: pre-line; }
.to-do { columns: 2 240px; column-gap: 32px; padding: 0; list-style: none; }
.to-do li { display: flex; justify-content: space-between; gap: 16px; padding: 4px 0;
  border-bottom: 1px solid var(--line); }
.to-do li > :last-child { white-space: nowrap; }
.photos { display: flex; flex-wrap: wrap; align-items: start; gap: 8px; }
.photos img { max-width: 100%; max-height: 150px; border-radius: 8px; }
figure { margin: 0; break-inside: avoid; }
figure img { display: block; width: 100%; height: auto; border-radius: 8px; }
figcaption { margin-top: 6px; font-size: 0.875em; color: var(--muted); }
.future { width: min(100%, 560px); }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums; }
th { text-align: left; font-size: 0.8125em; font-weight: 500; color: var(--muted); }
th, td { padding: 8px 12px 8px 0; border-bottom: 1px solid var(--line); vertical-align: top; }
td + td, th + th { text-align: right; white-space: nowrap; }
td:last-child, th:last-child { padding-right: 0; }
.works .unit { text-align: left; white-space: normal; overflow-wrap: break-word; }
.works th.unit { width: 14%; }
.works th.quantity { width: 10%; }
.works th:is(.rate, .sum) { width: 18%; }
.works .closing td[colspan] { padding: 0; border: 0; font-weight: inherit; }
small { display: block; color: var(--muted); }
/* Totals stand below the lines' units, prices and sums. */
.sums, .totals { width: 60%; margin: 12px 0 0 auto; }
.totals { margin-top: 24px; }
.totals > * { width: auto; margin: 0; }
.totals > * + * { margin-top: 12px; }
.sums { display: grid; grid-template-columns: 1fr auto; gap: 6px 24px; font-variant-numeric: tabular-nums; }
.sums dd { margin: 0; text-align: right; }
.total { font-size: 1.5em; font-weight: 700; }
.sums .total { padding: 6px 0; }
.sums .bold { font-weight: 700; }
button, .button { display: inline-block; min-height: 48px; padding: 11px 22px; border: 0;
  border-radius: 10px; background: var(--accent); color: var(--on-accent); font: inherit; font-weight: 600;
  text-decoration: none; cursor: pointer; }
:focus-visible { outline: 3px solid var(--focus); outline-offset: 2px; }
form { display: grid; gap: 12px; }
label { display: grid; gap: 4px; font-size: 14px; color: var(--muted); }
input { min-height: 48px; padding: 10px 12px; border: 1px solid #7d8aa0; border-radius: 10px;
  font: inherit; font-size: 16px; color: var(--text); }
code { font-size: 15px; white-space: nowrap; }
.links { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 300px), 1fr)); gap: 12px; }
.links > .button { text-align: center; }
:is(.above-sheet > button, .links > .button + .button) { background: none; box-shadow: inset 0 0 0 1px var(--line);
  color: var(--accent-text); }
.others a { display: inline-block; padding: 12px 8px 12px 0; }
@media (max-width: 560px) {
  body { padding: 0; background: #fff; }
  .sheet { padding: 20px 16px 40px; border-radius: 0; }
  .above-sheet { margin: 16px 16px 0; }
  .notice { padding: 0; }
  .works thead { display: none; }
  .works tr { display: flex; flex-wrap: wrap; padding: 8px 0; border-bottom: 1px solid var(--line); }
  .works td { padding: 0 12px 0 0; border: 0; }
  .works :is(.work, [colspan]) { flex: 1 0 100%; }
  /* As one says it: "12 шт. × 420 ₽". */
  .works :is(.quantity, .unit) { padding: 0; }
  .works .unit { order: 1; }
  .works :is(.rate, .sum) { order: 2; }
  .works .unit::before { content: "\\00a0"; }
  .works .rate::before { content: "\\00a0·\\00a0"; }
  .works :is(.price, .pack)::before { content: "\\00a0×\\00a0"; }
  .works .closing tr + tr { border: 0; }
  .sums, .totals { width: auto; }
  .works .sum { margin-left: auto; padding: 0; font-weight: 600; }
}
/* A phone with its letters at 200 % has half the width: beside anything else, words fall apart into letters. */
@media screen and (max-width: 280px) {
  .branding { flex-direction: column; align-items: start; }
  .sums, .plan dl { grid-template-columns: 1fr; row-gap: 2px; }
  .sums dd { margin-bottom: 6px; }
}
@media print {
  @page { size: A4; margin: 14mm; }
  body { padding: 0; background: #fff; font-size: 10pt; line-height: 1.4; }
  .sheet { max-width: none; padding: 0; }
  :is(.sheet, .ending) > * + * { margin-top: 16px; }
  .screen-only { display: none; }
  .paper-only { display: block; }
  .branding a { color: inherit; text-decoration: none; }
  .branding img { max-width: 18em; max-height: 4em; }
  .for-workshop .plan svg { max-height: 340px; }
  th, td { padding-block: 4px; }
  /* A note goes on in its work's line. Lines that it fills alone are as low as its letters. */
  .works small { display: inline; font-size: 1em; }
  .works td.work { font-size: smaller; }
  .works td.work > span { font-size: larger; }
  .future { width: auto; }
  .future img { max-height: 14.5em; }
  .future figcaption { margin-top: 3px; }
  figure img { width: auto; max-width: 100%; max-height: 330px; } /* Two pictures fit on a sheet, also on the first. */
  .photos { display: block; } /* Firefox cuts through what stands in a row of flexible boxes. */
  .photos img { max-height: 110px; margin: 0 8px 8px 0; vertical-align: top; }
  .warning { color: #000; font-weight: 700; }
  .sums { row-gap: 2px; }
  .totals { margin-top: 12px; padding-top: 4px; border-top: 2px solid var(--accent-line); }
  tr, .about, .closing, .future, section:not(.room), .to-do li, .together > .to-do { break-inside: avoid; }
  /* The first room follows the customer's name in any case. A later long room begins with an unseen block, as high
     as its name, plan, pictures and first lines: a sheet that has no place for them does not begin the room. A block
     higher than a sheet would itself be torn, and the lines below it would lose their captions. */
  .together:not(.first) { break-inside: avoid; }
  .room { --beginning: min(26em + var(--large-plan, 0em) + var(--pictures, 0em), 100vh); }
  .with-large-plan { --large-plan: 6em; }
  .for-workshop .with-large-plan { --large-plan: 28em; }
  .with-large-plan:has(> .future, > .photos) { --pictures: 18em; }
  .room:not(.together, .first)::before { content: ""; display: block; height: var(--beginning);
    margin-bottom: calc(-1 * var(--beginning)); break-inside: avoid; }
  /* A client lays this paper beside another company's. Company, units, sums and total begin on one line; each room's
     name and plan stand beside its lines, or a large plan above them. */
  .for-client { --air: 2px; line-height: 1.3; }
  .for-client.with-air { --air: 6px; line-height: 1.4; }
  .for-client > .branding { float: right; flex-wrap: wrap; align-items: start; gap: 4px 12px;
    width: calc(0.6 * (100% - 14em)); margin-bottom: 10px; }
  .for-client > .branding img { max-width: 100%; max-height: 3.5em; }
  .for-client > header { display: flow-root; margin: 0; padding: 0 2em calc(8px + var(--air)) 0; }
  .for-client > header > * + * { margin-top: 3px; }
  .for-client > .ending { clear: both; margin: 0; }
  .for-client .room { display: flow-root; clear: both; margin: 0; padding: calc(3px + var(--air)) 0 calc(10px + var(--air));
    border-top: 1px solid var(--line); }
  .for-client .room:last-child { padding-bottom: 0; }
  /* The total makes a poor last sheet, also with the common works alone. */
  .for-client section + .ending:not(:has(> :not(.together))) { break-inside: avoid; }
  .for-client .room > * { margin: 0 0 0 14em; }
  .for-client .room > .about { float: left; width: 12em; margin: 0; }
  .for-client .room > .future { margin-bottom: 8px; }
  .for-client .about h2 { padding: 0; border: 0; }
  .for-client .about > * + * { margin-top: 4px; }
  .for-client .plan { display: block; }
  .for-client .plan svg { width: var(--width); max-height: var(--height); }
  .for-client .plan dl { display: block; margin-top: 4px; font-size: 0.875em; }
  .for-client .plan :is(dt, dd) { display: inline; }
  .for-client .plan dd::after { content: "\\a"; white-space: pre; }
  .for-client :is(th, td) { padding-block: var(--air); }
  .for-client .works th { padding-top: 0; }
  .for-client .sums { row-gap: 0; margin-top: calc(1px + var(--air)); }
  .for-client .totals { margin-top: calc(6px + var(--air)); }
  .for-client .totals > * + * { margin-top: 2px; }
  .for-client .with-large-plan > .about { display: grid; grid-template-columns: 12em 1fr; gap: 0 2em; float: none;
    width: auto; margin-bottom: 8px; }
  .for-client .with-large-plan .plan { display: contents; }
  .for-client .with-large-plan .paper-only { grid-area: 1 / 2 / span 9; }
}
`
