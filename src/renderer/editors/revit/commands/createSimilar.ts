import { toast } from 'sonner';
import type { RevitDocState, RevitEditor, RevitPlaceableType, RevitToolSpec } from '../editorTypes';
import { shownRevitElement } from '../store/readers';
import { beamTool } from '../tools/beam';
import { componentTools } from '../tools/component';
import { doorTool, windowTool } from '../tools/doorWindow';
import { gridTools } from '../tools/grid';
import { levelTools } from '../tools/level';
import { fittingTools } from '../tools/mep/fitting';
import { runTools } from '../tools/mep/run';
import { roomTools } from '../tools/room';
import { sketchTools } from '../tools/sketch/sketchTool';
import { wallTool } from '../tools/wall';

/** Tools that draw elements of each category, keyed by its built-in name. */
const TOOL_OF_CATEGORY: Readonly<Record<string, RevitToolSpec>> = {
  OST_Walls: wallTool,
  OST_Doors: doorTool,
  OST_Windows: windowTool,
  OST_Rooms: roomTools.room,
  OST_Grids: gridTools.architecture,
  OST_Levels: levelTools.architecture,
  OST_Columns: componentTools.column,
  OST_Floors: sketchTools.floor,
  OST_Roofs: sketchTools.roof,
  OST_Ceilings: sketchTools.ceiling,
  OST_StairsRailing: sketchTools.railing,
  OST_StructuralFraming: beamTool,
  OST_StructuralColumns: componentTools.structuralColumn,
  OST_MEPSpaces: roomTools.space,
  OST_DuctCurves: runTools.duct,
  OST_PipeCurves: runTools.pipe,
  OST_CableTray: runTools.cableTray,
  OST_Conduit: runTools.conduit,
  OST_DuctTerminal: componentTools.airTerminal,
  OST_MechanicalEquipment: componentTools.mechanicalEquipment,
  OST_PlumbingFixtures: componentTools.plumbingFixture,
  OST_ElectricalEquipment: componentTools.electricalEquipment,
  OST_LightingFixtures: componentTools.lightingFixture,
  OST_DuctFitting: fittingTools.duct,
  OST_PipeFitting: fittingTools.pipe,
  OST_CableTrayFitting: fittingTools.cableTray,
  OST_ConduitFitting: fittingTools.conduit,
  OST_Furniture: componentTools.component,
  OST_FurnitureSystems: componentTools.component,
  OST_Casework: componentTools.component,
  OST_GenericModel: componentTools.component,
  OST_SpecialityEquipment: componentTools.component,
  OST_ElectricalFixtures: componentTools.component,
  OST_Planting: componentTools.component,
  OST_Entourage: componentTools.component,
};

/** Starts the tool for the category of the selected element, with the type of that element. */
export function createSimilar({ store, tools }: RevitEditor): void {
  const state = store.getState();
  const [id] = state.selected;
  if (id === undefined) return;
  const { category, type } = similarTo(state, id);
  const spec = TOOL_OF_CATEGORY[category.builtin ?? ''];
  if (!spec) {
    const name = category.name ?? 'this element';
    toast.message(`Create Similar: ${name} cannot be drawn in the editor yet; ask Dolva in the chat`);
    return;
  }
  if (type) {
    const { tool, categories = [] } = spec;
    state.setPlacement({ values: {}, ...state.placementByTool.get(tool), tool, categories, type });
  }
  tools.start(spec);
}

interface Similar {
  readonly category: { readonly builtin: string | null; readonly name: string | null };
  readonly type: RevitPlaceableType | null;
}

/**
 * Returns the category and type of an element. Details from Revit are preferred, because the plan includes
 * less.
 */
function similarTo(state: RevitDocState, id: string): Similar {
  const details = state.details.get(id)?.record;
  const element = shownRevitElement(state, id);
  const name = details?.category?.name ?? element?.category ?? null;
  const builtin =
    details?.category?.builtin ??
    state.categories.find((category) => category.name === name)?.builtin ??
    null;
  const category = { builtin, name };
  const typeId = Number(details?.type?.id ?? element?.typeId);
  if (!(typeId > 0)) return { category, type: null };
  return {
    category,
    type: {
      id: typeId,
      name: details?.type?.name ?? element?.typeName ?? '',
      family: details?.family ?? element?.family ?? null,
      category: builtin,
      categoryName: name,
      dims: null,
      shape: null,
      placement: null,
      isDefault: false,
    },
  };
}
