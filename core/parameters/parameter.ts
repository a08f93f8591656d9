/** Settings that the simulator's command and the story compressor share. */

// Files to which the compressor writes its grids

export const xlsweakFileName = "grid_weak_compression";
export const xlsstrongFileName = "grid_strong_compression";

export const dump_grid_before_weak_compression = false;
export const dump_grid_before_strong_compression = false;
export const dump_grid_after_branching_during_weak_compression = false;
export const dump_grid_after_branching_during_strong_compression = false;

// How the compressor cuts stories down

export const do_global_cut = true;
export const do_local_cut = true;
export const do_detect_separable_components = true;
export const look_up_for_better_cut = true;
export const look_down_for_better_cut = true;
export const cut_pseudo_inverse_event = true;
export const log_number_of_causal_flows = true;

/** `undefined`: the cache may grow as it likes. */
export const get_cache_size = (): number | undefined => undefined;

/** What options may change before a tool begins its work. */
export const changeable = {
	/** Rules are shown with the hidden agents that stand for counters. */
	debug_modeOn: false,
	blacklist_events: false,
	/** Stories are told without the help of the time. */
	time_independent: false,
	// First sizes of tables that grow
	defaultExtArraySize: 5,
	defaultGraphSize: 5,
	defaultHeapSize: 5,
	defaultLiftSetSize: 5,
};
