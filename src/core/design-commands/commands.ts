// The changes that a client may make to a ceiling, as a table: a front end can list them with their
// parameters. Each is tried on a copy; a refused one changes nothing.

import type { Point3 } from '../catalog-model/types.ts'
import { isColor, isObject, isPlainRecord } from '../unknown-values.ts'
import { modelOf, placementsAtDrop } from './canvas.ts'
import { type DesignAnswer, validateDesign } from './design.ts'
import { itemsForNewDesign } from './new-lamps.ts'
import { CEILING_PRESETS, presetAvailable, presetDesign } from './presets.ts'
import { FINISHES, isInRange, LIMITS, SCHEMES, SPOT_COUNTS } from './tables.ts'
import type {
  CatalogPlacement,
  CeilingDesign,
  Finish,
  RoomPlacementContext,
  Scheme,
} from './types.ts'

/**
 * Plain data, so that a front end can build its inputs from it. Each new type needs its own case
 * in paramError.
 */
export type ParamSchema =
  | { type: 'enum'; values: readonly (string | number)[] }
  | { type: 'number'; min: number; max: number; unit: string }
  | { type: 'color' | 'boolean' | 'placement' | 'vector' | 'placementId' | 'itemId' }

/**
 * Returns a new design and leaves the given one untouched, since sessions and callers may still
 * hold it.
 */
type Apply<Params> = (
  design: CeilingDesign,
  params: Params,
  room: RoomPlacementContext,
) => CeilingDesign

/**
 * `params` lists the parameters that have to be given; there is no way to mark one as optional.
 * `apply` relies on checkParams having accepted them.
 */
export interface Command {
  description: string
  params: Record<string, ParamSchema>
  apply: Apply<Record<string, unknown>>
}

const TEXT = {
  noParams: 'Параметры команды должны быть объектом.',
  unknownParam: (key: string) => `Неизвестный параметр «${key}».`,
  object: (key: string) => `«${key}»: нужен объект.`,
  noPlacement: (id: unknown) => `Предмета «${nameOf(id)}» в этом дизайне нет.`,
  noItem: (id: unknown) => `Светильника «${nameOf(id)}» в этом дизайне нет.`,
  choice: (key: string, values: readonly unknown[]) =>
    `«${key}»: допустимо одно из ${values.join(', ')}.`,
  color: (key: string) => `«${key}»: цвет задаётся как #rrggbb.`,
  boolean: (key: string) => `«${key}»: да или нет.`,
  // An empty unit leaves no space before the full stop: brightness reads «от 0 до 1.5.», a drop
  // «от 0.04 до 0.25 м.».
  number: (key: string, min: number, max: number, unit: string) =>
    `«${key}»: число от ${min} до ${max}${unit && ` ${unit}`}.`,
  unknownCommand: (name: string) => `Неизвестная команда «${name}».`,
  presetDoesNotFit:
    'Это решение не помещается в комнате с учётом стен, уровней и препятствий. Выберите другое.',
}

/** Anything may stand where an id belongs, also what has no text at all. */
const nameOf = (value: unknown) => (isObject(value) ? '[object Object]' : String(value))

/**
 * A coarse range for plan coordinates in metres. Whether the place is inside this room is decided
 * later, by validateDesign.
 */
const PLAN: ParamSchema = { type: 'number', min: -20, max: 20, unit: 'м' }

/** The parameters have been checked against the schema when `apply` runs. */
const command = <Params extends object>(
  description: string,
  params: { [Name in keyof Params]: ParamSchema },
  apply: Apply<Params>,
): Command => ({ description, params, apply: apply as unknown as Command['apply'] })

/**
 * Undefined stays undefined, which lets withPlacements leave the member out of a design that had
 * none. An id that matches nothing changes nothing, so moveItem can call this for lamps too.
 */
const changePlacement = (
  placements: CatalogPlacement[] | undefined,
  id: string,
  change: (placement: CatalogPlacement) => CatalogPlacement,
) => placements?.map((placement) => (placement.id === id ? change(placement) : placement))

/**
 * The keys are the names that applyCommand accepts. Commands that go back to a default strip the
 * member from the design instead of storing the default, and those that change the scheme or the
 * spot count lay lamps out anew, which discards earlier moves.
 */
export const COMMANDS: Record<string, Command> = {
  setCeilingPreset: command<{ preset: string }>(
    'Примерить готовое решение потолка одной командой.',
    { preset: { type: 'enum', values: CEILING_PRESETS.map(({ id }) => id) } },
    (design, { preset }, room) => {
      // The enum check has already made sure that the id exists; the fallback to the unchanged
      // design only satisfies the types.
      const chosen = CEILING_PRESETS.find(({ id }) => id === preset)
      return chosen ? presetDesign(design, chosen, room) : design
    },
  ),
  setCeilingEdge: command<{ edge: string }>(
    'Обычное или теневое примыкание к стенам.',
    { edge: { type: 'enum', values: ['standard', 'shadow'] } },
    ({ edge: _edge, ...design }, { edge }) => (edge === 'shadow' ? { ...design, edge } : design),
  ),
  addCatalogItem: command<{ placement: CatalogPlacement }>(
    'Добавить конкретную версию модели каталога с креплением.',
    { placement: { type: 'placement' } },
    (design, { placement }) => ({
      ...design,
      placements: [...(design.placements ?? []), placement],
    }),
  ),
  removeItem: command<{ id: string }>(
    'Удалить предмет каталога; свет схемы меняется командой схемы.',
    { id: { type: 'placementId' } },
    (design, { id }) => ({
      ...design,
      placements: (design.placements ?? []).filter((placement) => placement.id !== id),
    }),
  ),
  transformCatalogItem: command<{
    /**
     * Position, rotation and scale are replaced together, so a caller that changes one has to send
     * the other two as they are. checkParams asks only that the two vectors be plain records.
     */
    id: string
    position: Point3
    rotationY: number
    scale: Point3
  }>(
    'Задать поворот, высоту и масштаб предмета каталога.',
    {
      id: { type: 'placementId' },
      position: { type: 'vector' },
      rotationY: { type: 'number', min: -360, max: 360, unit: '°' },
      scale: { type: 'vector' },
    },
    (design, { id, position, rotationY, scale }) =>
      withPlacements(
        design,
        changePlacement(design.placements, id, (placement) => ({
          ...placement,
          position,
          rotationY,
          scale,
        })),
      ),
  ),
  setCeilingFinish: command<{ finish: Finish }>(
    'Поверхность полотна: матовое, сатиновое или глянцевое.',
    { finish: { type: 'enum', values: FINISHES } },
    (design, { finish }) => ({ ...design, finish }),
  ),
  setWindowCovering: command<{ covering: 'project' | 'none' | 'roller' }>(
    'Оформление окон и балконного остекления: без штор или рулонные полосатые.',
    { covering: { type: 'enum', values: ['project', 'none', 'roller'] } },
    ({ windowCovering: _covering, ...design }, { covering }) =>
      covering === 'project' ? design : { ...design, windowCovering: covering },
  ),
  setColor: command<{ color: string }>(
    'Оттенок полотна.',
    { color: { type: 'color' } },
    (design, { color }) => ({ ...design, color }),
  ),
  setDrop: command<{ drop: number }>(
    'Опуск полотна от существующего потолка.',
    { drop: { type: 'number', ...LIMITS.drop, unit: 'м' } },
    (design, { drop }, room) =>
      withPlacements(
        { ...design, drop },
        design.placements && placementsAtDrop(design, drop, room),
      ),
  ),
  setLightScheme: command<{ scheme: Scheme }>(
    'Схема света: точечные светильники, парящий потолок или световые линии. Светильники раскладываются заново.',
    { scheme: { type: 'enum', values: SCHEMES } },
    (design, { scheme }, room) => ({
      ...design,
      scheme,
      items: itemsForNewDesign(scheme, room, { spotCount: design.spotCount }),
    }),
  ),
  setSpotCount: command<{ count: number }>(
    'Число точечных светильников. Светильники раскладываются заново.',
    { count: { type: 'enum', values: SPOT_COUNTS } },
    (design, { count }, room) => ({
      ...design,
      spotCount: count,
      items:
        design.scheme === 'spots'
          ? itemsForNewDesign('spots', room, { spotCount: count })
          : design.items,
    }),
  ),
  moveItem: command<{ id: string; x: number; z: number }>(
    'Передвинуть светильник, световую линию или предмет каталога.',
    { id: { type: 'itemId' }, x: PLAN, z: PLAN },
    (design, { id, x, z }, room) => ({
      ...withPlacements(
        design,
        changePlacement(design.placements, id, (placement) => {
          // A hanging model takes its height from the ceiling over its new place, less the drop,
          // so it follows when it is moved under another level. Any other model keeps its own y.
          const isHanging = modelOf(placement, room)?.mount.type === 'ceiling'
          const y = isHanging ? room.ceilingAt({ x, z }) - design.drop : placement.position.y
          return { ...placement, position: { ...placement.position, x, y, z } }
        }),
      ),
      items: design.items.map((item) => (item.id === id ? { ...item, x, z } : item)),
    }),
  ),
  setBrightness: command<{ brightness: number }>(
    'Яркость света: 1 — обычная, 0 — выключен.',
    { brightness: { type: 'number', ...LIMITS.brightness, unit: '' } },
    (design, { brightness }) => ({ ...design, brightness }),
  ),
  setTemperature: command<{ temperature: number }>(
    'Цветовая температура света: 2700 К — тёплый, 5000 К — холодный.',
    { temperature: { type: 'number', ...LIMITS.temperature, unit: 'К' } },
    (design, { temperature }) => ({ ...design, temperature }),
  ),
  setDaylight: command<{ day: boolean }>(
    'Показать комнату днём или вечером.',
    { day: { type: 'boolean' } },
    (design, { day }) => ({ ...design, day }),
  ),
}

/**
 * Keeps a design without placements free of an undefined member, which would make it differ in
 * shape from the one it came from. Being a const below the table is no problem, as `apply` runs
 * only after the module has loaded.
 */
const withPlacements = (design: CeilingDesign, placements: CatalogPlacement[] | undefined) =>
  placements ? { ...design, placements } : design

/**
 * Returns the first error found, or null when `apply` may run. It does not look at the room; ids
 * are checked against the design as it is before the change.
 */
export function checkParams(
  { params: schemas }: Command,
  params: unknown,
  design: CeilingDesign,
): string | null {
  if (!isPlainRecord(params)) return TEXT.noParams
  // Looks at own keys only, so a parameter called toString is unknown although every object
  // inherits one.
  const unknown = Object.keys(params).find((key) => !Object.hasOwn(schemas, key))
  if (unknown !== undefined) return TEXT.unknownParam(unknown)
  // Goes through the schemas and not through the given keys, so a missing parameter arrives as
  // undefined and is refused by its own rule.
  for (const [key, schema] of Object.entries(schemas)) {
    const error = paramError(key, schema, params[key], design)
    if (error) return error
  }
  return null
}

function paramError(
  key: string,
  schema: ParamSchema,
  value: unknown,
  { items, placements = [] }: CeilingDesign,
): string | null {
  // Compares strictly, so a value that is not a string matches no id.
  const isAmong = (entries: readonly { id: string }[]) => entries.some(({ id }) => id === value)
  switch (schema.type) {
    case 'placement':
    case 'vector':
      return isPlainRecord(value) ? null : TEXT.object(key)
    case 'placementId':
      return isAmong(placements) ? null : TEXT.noPlacement(value)
    case 'itemId':
      // Lamps and catalogue models are looked up together, because moveItem takes either.
      return isAmong([...items, ...placements]) ? null : TEXT.noItem(value)
    case 'enum':
      // The cast is for the compiler alone. The comparison stays strict, so the text '4' is
      // refused where the number 4 is allowed.
      return schema.values.includes(value as string) ? null : TEXT.choice(key, schema.values)
    case 'color':
      return isColor(value) ? null : TEXT.color(key)
    case 'boolean':
      return typeof value === 'boolean' ? null : TEXT.boolean(key)
    case 'number': {
      const { min, max, unit } = schema
      // The schema itself serves as the range, since it carries min and max. Text such as '1' is
      // refused, not converted.
      return isInRange(value, schema) ? null : TEXT.number(key, min, max, unit)
    }
  }
}

/**
 * Runs in a fixed order: find the command, check its parameters, check that a preset is available,
 * apply, validate the result. Each stage relies on the one before it. The answer holds a new
 * design or an error, and the given design stays as it was, so a caller can go on using it after a
 * refusal.
 */
export function applyCommand(
  design: CeilingDesign,
  name: string,
  params: unknown,
  room: RoomPlacementContext,
): DesignAnswer {
  // Looking up COMMANDS[name] alone would find inherited members such as 'constructor' and treat
  // them as commands.
  const asked = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined
  if (!asked) return { error: TEXT.unknownCommand(name) }
  const error = checkParams(asked, params, design)
  if (error) return { error }
  const given = params as Record<string, unknown>
  // Finds something only for setCeilingPreset; for other commands `preset` is undefined and the
  // next check is skipped.
  const preset = CEILING_PRESETS.find(
    ({ id }) => name === 'setCeilingPreset' && id === given.preset,
  )
  // Asked before applying, so that the client reads that this solution does not fit and not a
  // general message about the lamps.
  if (preset && !presetAvailable(preset, room)) return { error: TEXT.presetDoesNotFit }
  // The whole design is validated, not only what changed: a lower canvas, for instance, can make a
  // model that was fine before too tall.
  return validateDesign(asked.apply(design, given, room), room)
}
